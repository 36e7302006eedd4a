import type { IRange } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { boundedArea, type CellArea, cellCountOf } from "../../../shared/workbook/index.ts";
import { isUnlikeRecords, resultsForChange } from "../formulas/index.ts";
import { mergedHeadOf, spilledResults } from "../grid/index.ts";
import { loadRangeIntoGrid } from "../loader/index.ts";
import { isSheetWhole, untilSheetIsWhole } from "../reading/index.ts";
import { type GridTarget, sheetExtent, type ViewCommandContext } from "../view/index.ts";
import { hasOwnHeadings, tableAwareRange, wholeRecords } from "./data-region.ts";
import { askWhichCells } from "./records-question.tsx";

/** The cells on which a data command works, within the used part of the sheet. */
export async function dataAreaOf(
  { sheet, range }: Pick<GridTarget, "sheet" | "range">,
  { lazyWorkbookRef, setMessage }: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
): Promise<CellArea> {
  await untilSheetIsWhole(lazyWorkbookRef.current, sheet.getSheetId(), setMessage);
  return tableAwareRange(sheet, usedPart(sheet, range.getRange()), lazyWorkbookRef.current);
}

function usedPart(sheet: FWorksheet, selected: CellArea): CellArea {
  if (cellCountOf(selected) === 1) return selected;
  // The last used row is only determined if necessary, since the grid goes through the whole sheet for that.
  const lines = sheet.getSheet().getCellMatrix().getMatrix();
  const results = spilledResults(sheet.getInject(), sheet.getSheet());
  let lastRow = sheet.getMaxRows() - 1;
  while (lastRow > 0 && !lines[lastRow] && !results[lastRow]) lastRow--;
  let lastColumn = 0;
  for (let row = 0; row <= lastRow && lastColumn < selected.endColumn; row++)
    for (const cells of [lines[row], results[row]])
      lastColumn = Math.max(lastColumn, Number(Object.keys(cells ?? {}).at(-1) ?? 0));
  const used = boundedArea(selected, lastRow + 1, lastColumn + 1);
  const [endRow, endColumn] = [Math.max(used.startRow, used.endRow), Math.max(used.startColumn, used.endColumn)];
  return { ...used, endRow, endColumn };
}

/** Loads cells for commands that move or compare them. In a large file, the grid only has cells that were visible. */
export async function loadForCommand(
  target: GridTarget,
  area: CellArea,
  context: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
): Promise<boolean> {
  if (context.lazyWorkbookRef.current?.formulaMode) return true;
  return loadRangeIntoGrid(target.runtime, context.lazyWorkbookRef, target.sheet, area, context.setMessage);
}

type DataContext = Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">;

/**
 * The cells for a command, and the complete records to which they belong. Undefined if they can't be loaded, of which
 * people were told, or if people have cancelled the command meanwhile.
 */
async function readRecords(target: GridTarget, context: DataContext) {
  const selected = await dataAreaOf(target, context);
  const state = context.lazyWorkbookRef.current;
  const sheetId = target.sheet.getSheetId();
  // In a large file, cells beside the selected ones may not be loaded yet.
  const extent = state && !isSheetWhole(state, sheetId) ? sheetExtent(state, sheetId) : undefined;
  const endColumn = Math.max(selected.endColumn, (extent?.columns ?? 0) - 1);
  const read = extent && cellCountOf(selected) > 1 ? { ...selected, startColumn: 0, endColumn } : selected;
  if (!(await loadForCommand(target, read, context))) return undefined;
  if (!(await resultsForChange(target.runtime, state, sheetId, context.setMessage))) return undefined;
  return { selected, whole: wholeRecords(target.sheet, selected, state) };
}

/** The cells for commands that don't reorder them, or that work on whole rows. */
export async function recordsAt(target: GridTarget, context: DataContext): Promise<CellArea | undefined> {
  return (await readRecords(target, context))?.whole;
}

/**
 * The cells for commands that reorder them. If only some columns of a list are selected, people are asked whether to
 * include the complete records. Undefined if they cancel, or if the cells can't be loaded.
 */
export async function movableAreaOf(target: GridTarget, context: DataContext): Promise<CellArea | undefined> {
  const read = await readRecords(target, context);
  if (!read) return undefined;
  const { selected, whole } = read;
  // A single selected cell means its whole list, with complete records.
  if (cellCountOf(target.range.getRange()) === 1 && selected.endRow > selected.startRow) return whole;
  const isWhole = whole.startColumn === selected.startColumn && whole.endColumn === selected.endColumn;
  return isWhole || selected.startRow === selected.endRow
    ? selected
    : askWhichCells({ ...selected, startRow: whole.startRow }, whole);
}

/**
 * Whether the first row, or the one below a merged title, has the headings. If neither a table nor a filter says so, it
 * must consist of texts, and differ from the rows below in the kind of values or in its format.
 */
export function hasHeaderRow(
  { sheet }: Pick<GridTarget, "sheet">,
  sorted: CellArea,
  { lazyWorkbookRef }: Pick<ViewCommandContext, "lazyWorkbookRef">,
): boolean {
  if (sorted.endRow === sorted.startRow) return false;
  const whole = wholeRecords(sheet, sorted, lazyWorkbookRef.current);
  const list = whole.startRow === sorted.startRow ? whole : sorted;
  if (hasOwnHeadings(sheet, list, lazyWorkbookRef.current)) return true;
  const { rows, namesColumns } = mergedHeadOf(sheet, list);
  const area = { ...list, startRow: list.startRow + rows };
  if (namesColumns || isUnlikeRecords(sheet, list, area.startRow)) return true;
  const valueAt = (row: number, column: number) => sheet.getRange(row, column).getRawValue();
  const isText = (value: unknown) => typeof value === "string" && value !== "" && Number.isNaN(Number(value));
  let differs = false;
  for (let column = area.startColumn; column <= area.endColumn; column++) {
    const merged = sheet.getSheet().getMergedCell(area.startRow, column);
    if (merged && merged.startColumn < column) continue;
    const title = valueAt(area.startRow, column);
    if (!isText(title)) return false;
    differs ||= !isText(valueAt(area.startRow + 1, column));
  }
  return differs || looksLikeHeadings(sheet, area);
}

/**
 * A key for the format of a cell. Borders are left out, since even the first record of a list without headings may have
 * one above.
 */
function lookAt(sheet: FWorksheet, row: number, column: number): string {
  const { bl, it, ul, fs, ff, cl, bg, ht } = sheet.getRange(row, column).getCellStyleData("cell") ?? {};
  return JSON.stringify([bl === 1, it === 1, ul?.s === 1, fs, ff, cl?.rgb, bg?.rgb, ht || undefined]);
}

/**
 * Whether the first row has another format than the next records in most columns. It is compared with two of them,
 * since records may have alternating formats.
 */
function looksLikeHeadings(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: CellArea): boolean {
  let unlike = 0;
  for (let column = startColumn; column <= endColumn; column++) {
    const below = [startRow + 1, startRow + 2].filter((row) => row <= endRow).map((row) => lookAt(sheet, row, column));
    if (!below.includes(lookAt(sheet, startRow, column))) unlike++;
  }
  return unlike > (endColumn - startColumn + 1) / 2;
}

export function rangeOf(area: CellArea): IRange {
  const { startRow, startColumn, endRow, endColumn } = area;
  return { startRow, startColumn, endRow, endColumn };
}
