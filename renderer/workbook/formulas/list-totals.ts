/** Distinguishes the records of a list from its totals. */
import type { ICellData, Nullable } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate, wholeNumbers } from "../../../shared/index.ts";
import {
  areaAround,
  areaContains,
  type CellArea,
  cellArea,
  columnLabel,
  parseArea,
} from "../../../shared/workbook/index.ts";
import {
  cornersOf,
  cornersText,
  offsetFormula,
  qualifierOf,
  readFormulaReferences,
  rewriteReferences,
  sheetNameMatches,
} from "../../../xlsx-runtime/formulas/index.ts";
import { type GridRuntime, hasContent } from "../grid/index.ts";
import { cellsWithFormulas, sharedFormulasOn } from "./engine/formula-cells.ts";
import {
  areLikeRecords,
  cellsInRow,
  columnsFilledIn,
  formulaAt,
  kindAt,
  MIN_ALIKE,
  ownFormulaAt,
  rowsAbove,
} from "./list-records.ts";

interface Total {
  readonly row: number;
  readonly column: number;
  readonly formula: string;
}

const repeatsAbove = (sheet: FWorksheet, row: number, column: number, formula: string) =>
  formula === offsetFormula(formulaAt(sheet, row - 1, column), 1, 0);

/** Whether neighbouring rows have the same formula. Then it belongs to the records, such as a moving average. */
const isRepeated = (sheet: FWorksheet, { row, column, formula }: Total) =>
  repeatsAbove(sheet, row, column, formula) || repeatsAbove(sheet, row + 1, column, formulaAt(sheet, row + 1, column));

interface Reading extends Total {
  /** The cells that the formula reads in its own column. */
  readonly areas: readonly CellArea[];
}

/** The cells that a formula reads in its own column and these rows. Undefined if it reads none. */
function readingOf(total: Total, startRow: number, endRow: number): Reading | undefined {
  const areas = readFormulaReferences(total.formula).flatMap(({ qualifier, area }) => {
    const isOwn = qualifier === undefined && area.startColumn <= total.column && area.endColumn >= total.column;
    const read = { ...area, startRow: Math.max(area.startRow, startRow), endRow: Math.min(area.endRow, endRow) };
    return isOwn && read.endRow >= read.startRow ? read : [];
  });
  return areas.length > 0 ? { ...total, areas } : undefined;
}

const isRange = ({ startRow, endRow }: CellArea) => endRow > startRow;

/** Whether a formula is a sum. SUBTOTAL always counts, since a group may have a single record. */
const isSum = ({ formula, areas }: Reading) => /\bSUBTOTAL\(/i.test(formula) || areas.length > 1 || areas.some(isRange);

/**
 * The cells that the formulas of a row read above themselves. Formulas that repeat the one above belong to a record,
 * and are left out.
 */
function readingsAbove(sheet: FWorksheet, { startRow, startColumn, endColumn }: CellArea, row: number): Reading[] {
  const found: Reading[] = [];
  for (let column = startColumn; column <= endColumn; column++) {
    const formula = formulaAt(sheet, row, column);
    if (!formula || repeatsAbove(sheet, row, column, formula)) continue;
    const reading = readingOf({ row, column, formula }, startRow, row - 1);
    if (reading) found.push(reading);
  }
  return found;
}

const rowCells = (sheet: FWorksheet, { startColumn, endColumn }: CellArea, row: number) =>
  wholeNumbers(startColumn, endColumn).map((column) => sheet.getSheet().getCellRaw(row, column));

/** Whether a row below a list is a total of its records. */
export const readsAbove = (sheet: FWorksheet, list: CellArea, row: number) =>
  readingsAbove(sheet, list, row).some(isSum);

const PLAIN_TOTAL = /(合\s*计|总\s*计|小\s*计)\s*([(（][^()（）]*[)）])?\s*[:：]?\s*$|^\s*(grand |sub)?total\s*:?\s*$/i;

const TOTALS = /^\s*(合\s*计|总\s*计|小\s*计|总\s*和|平均|((grand |sub)?total|sum|average)\b)/i;

/**
 * Whether the first text of a row names a total, possibly after the name of a group. This is needed for lists from
 * other programs, whose totals are plain numbers.
 */
export function namesTotals(cells: readonly Nullable<ICellData>[]): boolean {
  const text = cells.find((cell) => typeof cell?.v === "string" && cell.v.trim())?.v;
  return typeof text === "string" && (TOTALS.test(text) || PLAIN_TOTAL.test(text));
}

/**
 * Whether a row is a total without a formula. The last text before its first amount must be the name of a total,
 * possibly after that of a group. A record may begin with such a word, as in the name of a company.
 */
function isPlainTotal(sheet: FWorksheet, { startColumn, endColumn }: CellArea, row: number): boolean {
  let isNamed = false;
  for (let column = startColumn; column <= endColumn; column++) {
    const cell = sheet.getSheet().getCellRaw(row, column);
    if (typeof cell?.v === "number") return isNamed && !cell.f && !cell.si;
    isNamed ||= typeof cell?.v === "string" && PLAIN_TOTAL.test(cell.v);
  }
  return false;
}

function plainTotalsIn(sheet: FWorksheet, area: CellArea): Total[] {
  const found: Total[] = [];
  for (let row = area.startRow; row <= area.endRow; row++)
    if (isPlainTotal(sheet, area, row)) found.push({ row, column: area.startColumn, formula: "" });
  return found;
}

/**
 * Whether a row is a record. It must be filled in more than half of the columns, or have the same formula as the row
 * above. Other rows below totals, such as an advance payment or a signature, have few cells or only texts.
 */
function isRecord(sheet: FWorksheet, list: CellArea, row: number): boolean {
  const cells = rowCells(sheet, list, row);
  const isNote = cells.every((cell) => !cell?.f && !cell?.si && typeof cell?.v !== "number");
  if (!isNote && cells.filter(hasContent).length > Math.max(2, cells.length / 2)) return true;
  return cells.some((_, at) => {
    const column = list.startColumn + at;
    const formula = formulaAt(sheet, row, column);
    return formula !== "" && repeatsAbove(sheet, row, column, formula);
  });
}

/** Whether a total only includes a group of records, which begins below another total. */
function isOfGroup(sheet: FWorksheet, list: CellArea, { areas }: Reading): boolean {
  // In a list of two columns, a record can't be distinguished from a row such as an advance payment or a tax.
  const isNarrow = list.endColumn - list.startColumn < 2;
  return areas.every(
    ({ startRow }) =>
      startRow > list.startRow + 1 &&
      readsAbove(sheet, list, startRow - 1) &&
      (isNarrow || isRecord(sheet, list, startRow)),
  );
}

/**
 * The list without the totals at its end, and without any rows below these. If totals were sorted among the records,
 * they would include the wrong ones. Totals of groups within the list belong to it.
 */
export function withoutTotals(sheet: FWorksheet, list: CellArea): CellArea {
  let { endRow } = list;
  let lastTotal: number | undefined;
  let isPlain = false;
  const addedUp: CellArea[] = [];
  for (let row = endRow; row > list.startRow + 1; row--) {
    const readings = readingsAbove(sheet, list, row);
    const sums = readings.filter(isSum);
    if (sums.length > 0) {
      lastTotal ??= row;
      if (sums.some((sum) => isOfGroup(sheet, list, sum))) return { ...list, endRow: lastTotal };
      // Rows that a grand total includes may themselves be totals, such as a sum and its tax.
      const ranges = sums.flatMap(({ areas }) => areas.filter(isRange));
      addedUp.push(...ranges.filter(({ startRow }) => !readsAbove(sheet, list, startRow)));
      endRow = row - 1;
    } else if (readings.length === 0 && isPlainTotal(sheet, list, row)) {
      lastTotal ??= row;
      isPlain = true;
      endRow = row - 1;
    } else if (
      readings.length === 0 &&
      (isRecord(sheet, list, row) ||
        addedUp.some((area) => area.startRow <= row && area.endRow >= row) ||
        // A total without a formula must at least have a number.
        (isPlain && rowCells(sheet, list, row).some((cell) => typeof cell?.v === "number")))
    )
      break;
  }
  const hasGroups = isPlain && plainTotalsIn(sheet, { ...list, startRow: list.startRow + 1, endRow }).length > 0;
  return { ...list, endRow: hasGroups ? (lastTotal ?? endRow) : endRow };
}

/** The totals within these rows, such as those of groups. Totals without a formula are included, with an empty one. */
export function totalsAmong(runtime: GridRuntime, sheet: FWorksheet, rows: CellArea): readonly Total[] {
  const found = plainTotalsIn(sheet, rows);
  const sums = new Map<number, RegExp>();
  const shared = sharedFormulasOn(runtime, sheet.getSheet());
  cellsWithFormulas(runtime, sheet.getSheet()).forValue((row, column, { f, si }) => {
    const written = f ? { f, column } : shared.get(si ?? "");
    if (!written || !areaContains(rows, row, column)) return;
    // This quick check comes first, since there are too many formulas in a long list to parse them all.
    if (!getOrCreate(sums, written.column, () => sumInColumn(written.column)).test(written.f)) return;
    const total = { row, column, formula: formulaAt(sheet, row, column) };
    const reading = readingOf(total, rows.startRow, rows.endRow);
    if (reading && isSum(reading) && !isRepeated(sheet, total)) found.push(total);
  });
  return found;
}

function sumInColumn(column: number): RegExp {
  const cell = `(?<![A-Z$!])\\$?${columnLabel(column)}\\$?\\d`;
  return new RegExp(`(${cell}|SUBTOTAL\\().*${cell}`, "i");
}

const isTotal = (sheet: FWorksheet, list: CellArea, row: number) =>
  readsAbove(sheet, list, row) || namesTotals(rowCells(sheet, list, row));

/** The list with records that were added directly below it. */
export function withRecordsBelow(sheet: FWorksheet, list: CellArea): CellArea {
  let { endRow } = list;
  const isFilled = (row: number) => rowCells(sheet, list, row).some(hasContent);
  while (isFilled(endRow + 1) && !isTotal(sheet, list, endRow + 1)) endRow++;
  return { ...list, endRow };
}

export interface LastRecords extends Pick<CellArea, "startColumn" | "endColumn"> {
  /** The rows of the records, the last one first. */
  readonly rows: readonly number[];
}

/**
 * The last records of the list that ends right above a cell, from which a new record takes its formulas and formats. A
 * list ends at an empty row or a total. Undefined if there are too few records.
 */
export function recordsRightAbove(sheet: FWorksheet, row: number, column: number): LastRecords | undefined {
  const rows = rowsAbove(row);
  const lines = rows.map((at) => cellsInRow(sheet, at));
  // A column belongs to the list if it only has the list's format, and no values yet.
  const isPart = (at: number) =>
    lines.some((line) => hasContent(line[at]) || line[at]?.s) || sheet.getSheet().getMergedCell(row - 1, at) !== null;
  if (row === 0 || !isPart(column)) return undefined;
  const list = { startRow: 0, endRow: row - 1, startColumn: column, endColumn: column };
  while (list.startColumn > 0 && isPart(list.startColumn - 1)) list.startColumn--;
  while (isPart(list.endColumn + 1)) list.endColumn++;
  const end = rows.findIndex((at) => !rowCells(sheet, list, at).some(hasContent) || isTotal(sheet, list, at));
  const records = end < 0 ? rows : rows.slice(0, end);
  const { startColumn, endColumn } = list;
  return records.length < MIN_ALIKE ? undefined : { startColumn, endColumn, rows: records };
}

/** Whether a range is a complete list. A range of two cells is one only if the list has no more. */
function isWholeList(sheet: FWorksheet, { startRow, endRow, startColumn: column }: CellArea): boolean {
  if (endRow - startRow !== 1) return endRow - startRow > 1;
  const above = sheet.getSheet().getCellRaw(startRow - 1, column);
  const kindOf = (row: number) => [kindAt(sheet, row, column), Boolean(formulaAt(sheet, row, column))].join();
  return !hasContent(above) || kindOf(startRow - 1) !== kindOf(startRow);
}

interface GrownTotal extends Total {
  /** The cells that the total includes now. */
  readonly ranges: CellArea;
}

interface NewRecords extends Pick<CellArea, "startRow" | "endRow"> {
  /** The columns in which the new records have values similar to those above. */
  readonly columns: readonly number[];
}

/**
 * A total with its ranges extended by new records right below them. Ranges with an absolute end aren't extended, nor
 * are other ranges of the same length, which belong to them.
 */
function withRecords(sheet: FWorksheet, total: Total, { startRow, endRow }: NewRecords): GrownTotal | undefined {
  if (!total.formula.includes(":")) return undefined;
  const [longer, others] = [new Set<number>(), new Set<number>()];
  let ranges: CellArea | undefined;
  const formula = rewriteReferences(total.formula, {
    reference(prefix, body) {
      const area = parseArea(body);
      if (!area) return prefix + body;
      const isHere = !prefix || sheetNameMatches(qualifierOf(prefix), sheet.getSheetName());
      const length = area.endRow - area.startRow + 1;
      const corners = cornersOf(body);
      const last = corners.filter((corner) => corner.row === area.endRow);
      const endsAbove = isHere && area.endRow >= startRow - 1 && area.endRow < endRow;
      const isGrown = endsAbove && !last.some(({ fixedRow }) => fixedRow) && isWholeList(sheet, area);
      (isGrown ? longer : others).add(length);
      if (!isGrown) return prefix + body;
      ranges = areaAround(ranges ?? area, area);
      for (const corner of last) corner.row = endRow;
      return prefix + cornersText(corners);
    },
  });
  if (!ranges || [...longer].some((length) => others.has(length)) || isRepeated(sheet, total)) return undefined;
  return { ...total, formula, ranges };
}

const reads = ({ ranges }: GrownTotal, column: number) => ranges.startColumn <= column && ranges.endColumn >= column;

/**
 * The totals in these rows extended by new records. All are extended together, even if a record doesn't have an amount
 * for each of them yet. New rows count as records if a total reads what was entered, or if several of their cells are
 * similar to those above. A row that formulas read on its own isn't a record, such as a tax rate between the amounts
 * and their total.
 */
export function totalsWith(sheet: FWorksheet, rows: readonly number[], records: NewRecords): readonly Total[] {
  const { startRow, endRow } = records;
  const formulas = rows.flatMap((row) =>
    columnsFilledIn(sheet, row).flatMap((column): Total | [] => {
      const formula = ownFormulaAt(sheet, row, column);
      return formula ? { row, column, formula } : [];
    }),
  );
  const totals = formulas.flatMap((total) => withRecords(sheet, total, records) ?? []);
  if (totals.length === 0) return [];
  const readAlone = formulas
    .flatMap(({ formula }) => readFormulaReferences(formula))
    .filter(
      ({ qualifier, area }) =>
        (qualifier === undefined || sheetNameMatches(qualifier, sheet.getSheetName())) &&
        area.startRow >= startRow &&
        area.startRow <= endRow,
    );
  const isReadAlone = (column: number) =>
    readAlone.some(({ area }) => area.startColumn <= column && area.endColumn >= column);
  const fits = ({ ranges: { startColumn, endColumn } }: GrownTotal) => {
    for (let column = startColumn; column <= endColumn; column++)
      if (
        isReadAlone(column) ||
        areLikeRecords(sheet, { startRow, endRow, startColumn: column, endColumn: column }) === false
      )
        return false;
    return true;
  };

  const entered = records.columns.filter((column) => !isReadAlone(column));
  const readsEntered = (total: GrownTotal) => entered.some((column) => reads(total, column));
  const isWhole = () =>
    totals.some((total) => reads(total, total.column)) &&
    !namesTotals(Object.values(cellsInRow(sheet, endRow))) &&
    columnsFilledIn(sheet, endRow).filter((column) => areLikeRecords(sheet, cellArea(endRow, column))).length > 1;
  return totals.some(readsEntered) || isWhole() ? totals.filter((total) => readsEntered(total) || fits(total)) : [];
}
