/** Rows, columns and cells that come, go and change size. */

import { keepTyping } from "../../grid/index.ts";
import { measureMaxDigitWidth, pointsToPixels } from "../../loader/digit-width.ts";
import type { ViewContext } from "../../window/index.ts";
import { sendCommand } from "../send.ts";
import { type CommandHandler, type CommandHandlers, gridCommand, onSelection } from "./handlers.ts";

/** What people enter leaves out the cell's margins. */
function columnPixels(characters: number, { lazyWorkbookRef }: ViewContext): number {
  const file = lazyWorkbookRef.current?.file;
  const digit = file ? measureMaxDigitWidth(file) : 7;
  return Math.round(characters < 1 ? characters * (digit + 5) : characters * digit + 5);
}

/** As many as are selected. */
const insert = (id: string, across: "rows" | "columns"): CommandHandler =>
  onSelection(async ({ api, workbook, range }) => {
    await keepTyping(workbook);
    return api.executeCommand(id, { value: across === "rows" ? range.getHeight() : range.getWidth() });
  });

/** The grid hides and shows whole rows and columns only, so the selected cells stand for theirs. */
function setHidden(axis: "rows" | "columns", hidden: boolean): CommandHandler {
  return onSelection(async ({ sheet, range, workbook }) => {
    await keepTyping(workbook);
    const [row, column] = [range.getRow(), range.getColumn()];
    if (axis === "rows") {
      if (hidden) sheet.hideRows(row, range.getHeight());
      else sheet.showRows(row, range.getHeight());
    } else if (hidden) sheet.hideColumns(column, range.getWidth());
    else sheet.showColumns(column, range.getWidth());
  });
}

/** Whole rows and columns need no question. */
const insertOrDelete = (kind: "insert" | "delete") =>
  onSelection(({ sheet, range }) => {
    if (range.getWidth() >= sheet.getMaxColumns()) return sendCommand(`${kind}-rows`);
    return sendCommand(`${kind}-${range.getHeight() >= sheet.getMaxRows() ? "columns" : "cells-open"}`);
  });

export const CELL_COMMANDS: CommandHandlers = {
  "insert-open": insertOrDelete("insert"),
  "delete-open": insertOrDelete("delete"),
  "sheet-add": gridCommand("sheet.command.insert-sheet"),
  "insert-rows": insert("sheet.command.insert-multi-rows-above", "rows"),
  "insert-columns": insert("sheet.command.insert-multi-cols-before", "columns"),
  "insert-cells-down": gridCommand("sheet.command.insert-range-move-down-confirm"),
  "insert-cells-right": gridCommand("sheet.command.insert-range-move-right-confirm"),
  "delete-rows": gridCommand("sheet.command.remove-row-confirm"),
  "delete-columns": gridCommand("sheet.command.remove-col-confirm"),
  "delete-cells-up": gridCommand("sheet.command.delete-range-move-up-confirm"),
  "delete-cells-left": gridCommand("sheet.command.delete-range-move-left-confirm"),
  "hide-rows": setHidden("rows", true),
  "show-rows": setHidden("rows", false),
  "hide-columns": setHidden("columns", true),
  "show-columns": setHidden("columns", false),
  /** In points. */
  "row-height": onSelection(({ api, ranges }, points) =>
    api.executeCommand("sheet.command.set-row-height", { ranges, value: pointsToPixels(Number(points)) }),
  ),
  /** In characters of the workbook's usual font. */
  "col-width": onSelection(({ api, ranges }, characters, context) =>
    api.executeCommand("sheet.command.set-worksheet-col-width", {
      ranges,
      value: columnPixels(Number(characters), context),
    }),
  ),
  "fit-rows": gridCommand("sheet.command.set-row-is-auto-height"),
  "fit-columns": gridCommand("sheet.command.set-col-auto-width"),
};
