/** Inserts subtotals into a list, one below each group. */
import type { ICellData } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { wholeNumbers } from "../../../../shared/index.ts";
import { areasTouch, type CellArea, cellAddress, cellArea, columnLabel } from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { tablesOf, totalsAmong, withRecordsBelow } from "../../formulas/index.ts";
import { deleteRowsAt, formatAt, type GridRuntime, historyOf, insertRowsAt } from "../../grid/index.ts";
import { widenColumns } from "../../numbers/index.ts";
import { outlinedLines, setFolded, setOutlineLevels } from "../../outline/index.ts";
import { changeFile, type FileChangeContext } from "../../plans/index.ts";
import { holdsNumbers, settleFormulas } from "../../reading/index.ts";
import { recordsAt } from "../../tables/index.ts";
import type { GridTarget } from "../../view/index.ts";
import { t } from "./texts.ts";

/** `totals` are rows, the last of them that of the whole list. */
function outlineTotals(runtime: GridRuntime, sheet: FWorksheet, first: number, totals: readonly number[]): void {
  const last = totals.at(-1) ?? first;
  const rows = new Set(totals);
  const levels = new Map(
    Array.from({ length: last - first }, (_, at) => [first + at, rows.has(first + at) ? 1 : 2] as const),
  );
  setOutlineLevels(runtime, sheet, "row", levels);
}

/** Removes the outline of totals that are about to be deleted, and expands its groups, which would else stay hidden. */
function withoutOutline(runtime: GridRuntime, sheet: FWorksheet, first: number, last: number): void {
  setFolded(runtime, sheet, "row", [{ start: first, end: last }], false);
  const levels = new Map(wholeNumbers(first, last).map((line) => [line, 0]));
  setOutlineLevels(runtime, sheet, "row", levels);
}

/** The functions by their numbers in SUBTOTAL. */
export const FUNCTIONS = { sum: 9, count: 3, average: 1, max: 4, min: 5 } as const;
export type SubtotalFunction = keyof typeof FUNCTIONS;

export interface SubtotalRequest {
  /** The column of the sheet whose values form the groups. */
  readonly groupBy: number;
  readonly columns: readonly number[];
  readonly function: SubtotalFunction;
}

export interface SubtotalList {
  readonly area: CellArea;
  readonly headers: readonly { readonly column: number; readonly label: string; readonly isNumeric: boolean }[];
}

const MAX_GROUPS = 1000;
const SAMPLE_ROWS = 500;
const TOTAL = /^=SUBTOTAL\(/i;

/**
 * The list with all totals that were put into it, and without those that people wrote themselves below it. A filter's
 * list may end above the last totals, and above records that have come since.
 */
function withTotalsOfGroups(sheet: FWorksheet, area: CellArea): CellArea {
  const { levels, totalsFirst } = outlinedLines(sheet, "row");
  const levelAt = (row: number) => levels.get(row) ?? 0;
  const isOfGroups = (row: number) => levelAt(totalsFirst ? row + 1 : row - 1) > levelAt(row);
  const isTotal = (row: number) => {
    for (let column = area.startColumn; column <= area.endColumn; column++)
      if (TOTAL.test(sheet.getRange(row, column).getFormula())) return true;
    return false;
  };
  let list = area;
  while (isTotal(list.endRow) && !isOfGroups(list.endRow)) list = { ...list, endRow: list.endRow - 1 };
  for (;;) {
    const below = withRecordsBelow(sheet, list).endRow + 1;
    if (below >= sheet.getMaxRows() || !isTotal(below) || !isOfGroups(below)) return list;
    list = { ...list, endRow: below };
  }
}

/** The list at the selection. Throws when there is none. Undefined when its cells can't be loaded, after a message. */
export async function readSubtotalList(
  target: GridTarget,
  context: FileChangeContext,
): Promise<SubtotalList | undefined> {
  const records = await recordsAt(target, context);
  if (!records) return undefined;
  const area = withTotalsOfGroups(target.sheet, records);
  if (area.endRow === area.startRow) throw new UserError(t.needsData());
  const state = context.lazyWorkbookRef.current;
  const sheetName = target.sheet.getSheetName();
  if (state && tablesOf(state).some((table) => table.sheetName === sheetName && areasTouch(table.area, area)))
    throw new UserError(t.inTable());
  const headers = Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, at) => {
    const column = area.startColumn + at;
    const label = target.sheet.getRange(area.startRow, column).getDisplayValue();
    const cells = Array.from({ length: Math.min(area.endRow - area.startRow, SAMPLE_ROWS) }, (_, row) => {
      const cell = target.sheet.getRange(area.startRow + 1 + row, column);
      return { value: cell.getRawValue(), format: cell.getCellStyleData("cell")?.n?.pattern };
    });
    return {
      column,
      label: label || t.columnNamed({ col: columnLabel(column) }),
      isNumeric: holdsNumbers(cells),
    };
  });
  return { area, headers };
}

/** The rows of the list that hold totals, the last first. */
function totalRows({ runtime, sheet }: GridTarget, area: CellArea): number[] {
  const totals = totalsAmong(runtime, sheet, area).filter(({ formula }) => TOTAL.test(formula));
  return [...new Set(totals.map(({ row }) => row))].sort((a, b) => b - a);
}

function groupsOf(labels: readonly string[], first: number) {
  const groups: { readonly label: string; readonly startRow: number; endRow: number }[] = [];
  labels.forEach((label, at) => {
    const last = groups.at(-1);
    if (last?.label === label) last.endRow = first + at;
    else groups.push({ label, startRow: first + at, endRow: first + at });
  });
  return groups;
}

/**
 * The number format of the column's first figure: the row above a total, whose format it inherits, may have no figure.
 */
function formatOfFigures(sheet: FWorksheet, column: number, rows: readonly number[]): string | undefined {
  const worksheet = sheet.getSheet();
  const first = rows.find((row) => typeof worksheet.getCellRaw(row, column)?.v === "number");
  return first === undefined ? undefined : formatAt(worksheet, first, column);
}

/** Widens columns for the computed totals, which are longer than the figures. One undo takes back both. */
async function makeRoomForTotals(
  { runtime, workbook, sheet }: GridTarget,
  { lazyWorkbookRef: { current: state } }: FileChangeContext,
  ranges: readonly CellArea[],
): Promise<void> {
  const [history, unitId] = [historyOf(runtime), workbook.getId()];
  const step = history.topOf(unitId);
  if (!state || !step) return;
  await settleFormulas(runtime, state);
  // If the person has changed something meanwhile, the totals are no longer the last undo step.
  if (history.topOf(unitId) !== step) return;
  const join = history.joinSteps(unitId, step);
  widenColumns({ sheet, ranges: [...ranges] }, { forTexts: true, overSet: true });
  join();
}

/**
 * Inserts subtotals, in place of those that the list has already. Throws when that isn't possible, without a change.
 */
export async function insertSubtotals(
  context: FileChangeContext,
  grid: GridTarget,
  { area }: SubtotalList,
  request: SubtotalRequest,
): Promise<void> {
  const { sheet } = grid;
  const former = totalRows(grid, area);
  const isFormer = new Set(former);
  const first = area.startRow + 1;
  const rows = Array.from({ length: area.endRow - area.startRow }, (_, at) => first + at);
  const records = rows.filter((row) => !isFormer.has(row));
  const labels = records.map((row) => sheet.getRange(row, request.groupBy).getDisplayValue());
  const groups = groupsOf(labels, first);
  if (groups.length === 0) throw new UserError(t.needsData());
  if (groups.length > MAX_GROUPS) throw new UserError(t.tooManyGroups({ count: groups.length, most: MAX_GROUPS }));

  const columns = request.columns.filter((column) => column !== request.groupBy);
  const formats = new Map(
    columns.map((column) => [
      column,
      (request.function !== "count" && formatOfFigures(sheet, column, records)) || "General",
    ]),
  );
  const totalCells: CellArea[] = [];

  await changeFile(context, async (target) => {
    if (former.length > 0) withoutOutline(target.runtime, sheet, first, area.endRow);
    deleteRowsAt(target.runtime, sheet, former);
    const lastTotal = first + labels.length + groups.length - 1;
    const totals = groups.map(({ label, startRow, endRow }, before) => ({
      row: endRow + before + 1,
      label: t[`${request.function}Of`]({ group: label }),
      from: startRow + before,
      to: endRow + before,
    }));
    totals.push({ row: lastTotal + 1, label: t.total(), from: first, to: lastTotal });
    const rowsOfTotals = totals.map(({ row }) => row);
    const cells: Record<number, Record<number, ICellData>> = {};
    for (const { row, label, from, to } of totals) {
      const line: Record<number, ICellData> = { [request.groupBy]: { v: label, s: { bl: 1 } } };
      for (const column of columns)
        line[column] = {
          f: `=SUBTOTAL(${FUNCTIONS[request.function]},${cellAddress(from, column)}:${cellAddress(to, column)})`,
          s: { bl: 1, n: { pattern: formats.get(column) ?? "General" } },
        };
      cells[row] = line;
      totalCells.push(...[request.groupBy, ...columns].map((column) => cellArea(row, column)));
    }
    insertRowsAt(target.runtime, sheet, rowsOfTotals, cells);
    outlineTotals(target.runtime, sheet, first, rowsOfTotals);
  });
  context.setMessage(t.inserted({ count: groups.length + 1 }));
  void makeRoomForTotals(grid, context, totalCells);
}

export async function removeSubtotals(
  context: FileChangeContext,
  grid: GridTarget,
  { area }: SubtotalList,
): Promise<void> {
  const { sheet } = grid;
  const rows = totalRows(grid, area);
  // Groups that the person made by hand stay.
  if (rows.length === 0) throw new UserError(t.needsTotals());
  await changeFile(context, async (target) => {
    withoutOutline(target.runtime, sheet, area.startRow + 1, area.endRow);
    deleteRowsAt(target.runtime, sheet, rows);
  });
  context.setMessage(t.removed({ count: rows.length }));
}

/** Hides all rows of the list but its totals, or shows them again. */
export async function showSubtotalDetails(
  context: FileChangeContext,
  target: GridTarget,
  isShown: boolean,
): Promise<void> {
  const list = await readSubtotalList(target, context);
  if (!list) return;
  const { area } = list;
  const totals = new Set(totalRows(target, area));
  if (totals.size === 0) throw new UserError(t.needsTotals());
  const groups: { start: number; end: number }[] = [];
  for (let row = area.startRow + 1, start = row; row <= area.endRow; row++) {
    if (!totals.has(row)) continue;
    if (row > start) groups.push({ start, end: row - 1 });
    start = row + 1;
  }
  await changeFile(context, async ({ runtime }) => setFolded(runtime, target.sheet, "row", groups, !isShown));
}
