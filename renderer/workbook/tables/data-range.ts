import type { IRange } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { boundedArea, type CellArea, cellCountOf } from "../../../shared/workbook/index.ts";
import { isUnlikeRecords, resultsForChange } from "../formulas/index.ts";
import { mergedHeadOf, resultsBeside } from "../grid/index.ts";
import { loadRangeIntoGrid } from "../loader/index.ts";
import { isSheetWhole, untilSheetIsWhole } from "../reading/index.ts";
import { type GridTarget, sheetExtent, type ViewCommandContext } from "../view/index.ts";
import { hasOwnHeadings, tableAwareRange, wholeRecords } from "./data-region.ts";
import { askWhichCells } from "./records-question.tsx";

/** The cells that a command on data means, within what the sheet uses. */
export async function dataAreaOf(
  { sheet, range }: Pick<GridTarget, "sheet" | "range">,
  { lazyWorkbookRef, setMessage }: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
): Promise<CellArea> {
  await untilSheetIsWhole(lazyWorkbookRef.current, sheet.getSheetId(), setMessage);
  return tableAwareRange(sheet, usedPart(sheet, range.getRange()), lazyWorkbookRef.current);
}

function usedPart(sheet: FWorksheet, selected: CellArea): CellArea {
  if (cellCountOf(selected) === 1) return selected;
  // The grid would look through all of the sheet for that, and a selection mostly ends within what is used.
  const lines = sheet.getSheet().getCellMatrix().getMatrix();
  const results = resultsBeside(sheet.getInject(), sheet.getSheet());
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

/** Of a large file only what was looked at is in the grid; whatever moves or compares cells needs them all. */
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
 * The cells that are meant, and with them the rest of their records. Nothing where not all can be had, which has been told, or
 * where people have taken the command back meanwhile.
 */
async function readRecords(target: GridTarget, context: DataContext) {
  const marked = await dataAreaOf(target, context);
  const state = context.lazyWorkbookRef.current;
  const sheetId = target.sheet.getSheetId();
  // What stands beside the marked cells of a large file may not have been looked at.
  const extent = state && !isSheetWhole(state, sheetId) ? sheetExtent(state, sheetId) : undefined;
  const endColumn = Math.max(marked.endColumn, (extent?.columns ?? 0) - 1);
  const read = extent && cellCountOf(marked) > 1 ? { ...marked, startColumn: 0, endColumn } : marked;
  if (!(await loadForCommand(target, read, context))) return undefined;
  if (!(await resultsForChange(target.runtime, state, sheetId, context.setMessage))) return undefined;
  return { marked, whole: wholeRecords(target.sheet, marked, state) };
}

/** For what leaves the order of cells alone, or takes rows of the sheet as they are. */
export async function recordsAt(target: GridTarget, context: DataContext): Promise<CellArea | undefined> {
  return (await readRecords(target, context))?.whole;
}

/**
 * For what gives cells another place. Where only some columns of a list are marked, people say whether its records are to
 * stay whole. Nothing when they don't, or when the cells can't be had.
 */
export async function movableAreaOf(target: GridTarget, context: DataContext): Promise<CellArea | undefined> {
  const read = await readRecords(target, context);
  if (!read) return undefined;
  const { marked, whole } = read;
  // Who marks a single cell means its list, with all that belongs to the records.
  if (cellCountOf(target.range.getRange()) === 1 && marked.endRow > marked.startRow) return whole;
  const isWhole = whole.startColumn === marked.startColumn && whole.endColumn === marked.endColumn;
  return isWhole || marked.startRow === marked.endRow
    ? marked
    : askWhichCells({ ...marked, startRow: whole.startRow }, whole);
}

/**
 * Whether the first row, or the one below a merged title, names the columns below it. Where no table or filter says so, it
 * holds only texts, and either something else stands under one of them or it looks unlike what is below.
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

/** How a cell looks, whatever it says. Borders are left out: the first record of a list without headings has one above. */
function lookAt(sheet: FWorksheet, row: number, column: number): string {
  const { bl, it, ul, fs, ff, cl, bg, ht } = sheet.getRange(row, column).getCellStyleData("cell") ?? {};
  return JSON.stringify([bl === 1, it === 1, ul?.s === 1, fs, ff, cl?.rgb, bg?.rgb, ht || undefined]);
}

/** Most columns begin unlike their next records. Two of these are asked, since records may look different by turns. */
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
