import type { IRange } from "@univerjs/core";
import { type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { tableAwareRange } from "../../tables/data-region.ts";
import type { ViewCommandContext } from "../../window/index.ts";
import type { GridTarget } from "../grid-target.ts";
import { t } from "./messages.ts";

const MOST_CELLS = 200_000;

/** The cells that a command on data means, within what the sheet uses. */
export function dataAreaOf(
  { sheet, range }: Pick<GridTarget, "sheet" | "range">,
  context: Pick<ViewCommandContext, "lazyWorkbookRef">,
): CellArea {
  const { startRow, startColumn, endRow, endColumn } = range.getRange();
  const [top, left] = [Math.max(startRow || 0, 0), Math.max(startColumn || 0, 0)];
  // Whole rows and columns may come without bounds.
  const within = (end: number, start: number, last: number) =>
    Math.max(start, Number.isNaN(end) ? last : Math.min(end, last));
  const selection = {
    startRow: top,
    startColumn: left,
    endRow: within(endRow, top, sheet.getLastRow()),
    endColumn: within(endColumn, left, sheet.getLastColumn()),
  };
  return tableAwareRange(sheet, selection, context.lazyWorkbookRef.current);
}

/** Of a large file only what was looked at is in the grid; whatever moves or compares cells needs them all. */
export async function loadForCommand(
  target: GridTarget,
  area: CellArea,
  context: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
): Promise<boolean> {
  const state = context.lazyWorkbookRef.current;
  if (!state || state.formulaMode || state.flags.preloadComplete) return true;
  if (cellCountOf(area) > MOST_CELLS) {
    context.setMessage(t.appRangeTooManyCells({ max: MOST_CELLS }));
    return false;
  }
  return loadRangeIntoGrid(target.runtime, context.lazyWorkbookRef, target.sheet, area, context.setMessage);
}

/** Whether the first row names the columns below it: it holds only texts, and something else stands under one of them. */
export function hasHeaderRow({ sheet }: Pick<GridTarget, "sheet">, area: CellArea): boolean {
  if (area.endRow === area.startRow) return false;
  const valueAt = (row: number, column: number) => sheet.getRange(row, column).getRawValue();
  const isText = (value: unknown) => typeof value === "string" && value !== "" && Number.isNaN(Number(value));
  let differs = false;
  for (let column = area.startColumn; column <= area.endColumn; column++) {
    const title = valueAt(area.startRow, column);
    if (!isText(title)) return false;
    differs ||= !isText(valueAt(area.startRow + 1, column));
  }
  const isBold = (row: number) => sheet.getRange(row, area.startColumn).getCellStyleData("cell")?.bl === 1;
  return differs || (isBold(area.startRow) && !isBold(area.startRow + 1));
}

export function rangeOf(area: CellArea): IRange {
  const { startRow, startColumn, endRow, endColumn } = area;
  return { startRow, startColumn, endRow, endColumn };
}
