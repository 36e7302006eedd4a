/** Rows, columns and cells that come, go and change size. */
import { Direction, type ICellData, RANGE_TYPE } from "@univerjs/core";
import {
  InsertRowCommand,
  SetColHiddenCommand,
  SetRowHiddenCommand,
  SetSpecificColsVisibleCommand,
  SetSpecificRowsVisibleCommand,
} from "@univerjs/sheets";
import { tablesOf } from "../../formulas/index.ts";
import { keepTyping, measureMaxDigitWidth, pointsToPixels } from "../../grid/index.ts";
import {
  type CommandHandler,
  type CommandHandlers,
  gridCommand,
  onSelection,
  type ViewContext,
} from "../../view/index.ts";
import { sendCommand } from "../send.ts";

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

const insertAbove = insert("sheet.command.insert-multi-rows-above", "rows");

/** New rows look like the one above them, but a table's first ones like its rows and not like its headings. */
const insertRows = onSelection(async ({ api, workbook, sheet, range, ranges }, argument, context) => {
  const state = context.lazyWorkbookRef.current;
  const startRow = range.getRow();
  const headed = (state ? tablesOf(state) : []).filter(
    ({ sheetName, area }) => sheetName === sheet.getSheetName() && area.startRow === startRow - 1,
  );
  if (headed.length === 0 || ranges.length > 1) return insertAbove(context, argument);
  await keepTyping(workbook);
  const endRow = startRow + range.getHeight() - 1;
  const endColumn = sheet.getMaxColumns() - 1;
  const look: Record<number, ICellData> = {};
  for (let column = 0; column <= endColumn; column++) {
    const isHeaded = headed.some(({ area }) => column >= area.startColumn && column <= area.endColumn);
    const style = sheet.getSheet().getCellRaw(isHeaded ? startRow : startRow - 1, column)?.s;
    if (style) look[column] = { s: style };
  }
  const rows = Array.from({ length: endRow - startRow + 1 }, (_, at) => [startRow + at, { ...look }]);
  return api.executeCommand(InsertRowCommand.id, {
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
    direction: Direction.UP,
    range: { startRow, endRow, startColumn: 0, endColumn, rangeType: RANGE_TYPE.ROW },
    cellValue: Object.fromEntries(rows),
  });
});

const HIDING = {
  rows: { hide: SetRowHiddenCommand.id, show: SetSpecificRowsVisibleCommand.id },
  columns: { hide: SetColHiddenCommand.id, show: SetSpecificColsVisibleCommand.id },
} as const;

/** The grid hides and shows whole rows and columns only, so all selected cells stand for theirs. */
function setHidden(axis: "rows" | "columns", act: "hide" | "show"): CommandHandler {
  return onSelection(async ({ api, workbook, sheet, ranges }) => {
    await keepTyping(workbook);
    const whole =
      axis === "rows"
        ? { startColumn: 0, endColumn: sheet.getMaxColumns() - 1, rangeType: RANGE_TYPE.ROW }
        : { startRow: 0, endRow: sheet.getMaxRows() - 1, rangeType: RANGE_TYPE.COLUMN };
    return api.executeCommand(HIDING[axis][act], {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      ranges: ranges.map((range) => ({ ...range, ...whole })),
    });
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
  "insert-rows": insertRows,
  "insert-columns": insert("sheet.command.insert-multi-cols-before", "columns"),
  "insert-cells-down": gridCommand("sheet.command.insert-range-move-down-confirm"),
  "insert-cells-right": gridCommand("sheet.command.insert-range-move-right-confirm"),
  "delete-rows": gridCommand("sheet.command.remove-row-confirm"),
  "delete-columns": gridCommand("sheet.command.remove-col-confirm"),
  "delete-cells-up": gridCommand("sheet.command.delete-range-move-up-confirm"),
  "delete-cells-left": gridCommand("sheet.command.delete-range-move-left-confirm"),
  "hide-rows": setHidden("rows", "hide"),
  "show-rows": setHidden("rows", "show"),
  "hide-columns": setHidden("columns", "hide"),
  "show-columns": setHidden("columns", "show"),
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
