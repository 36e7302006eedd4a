/** Where the records of a list end, and its totals begin. */
import type { ICellData, Nullable } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../shared/index.ts";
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
  FEWEST_ALIKE,
  formulaAt,
  kindAt,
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

/** Such as moving averages, which every record has. */
const isRepeated = (sheet: FWorksheet, { row, column, formula }: Total) =>
  repeatsAbove(sheet, row, column, formula) || repeatsAbove(sheet, row + 1, column, formulaAt(sheet, row + 1, column));

interface Reading extends Total {
  /** The cells of its own column that it reads. */
  readonly areas: readonly CellArea[];
}

/** Absent where it reads none in these rows. */
function readingOf(total: Total, startRow: number, endRow: number): Reading | undefined {
  const areas = readFormulaReferences(total.formula).flatMap(({ qualifier, area }) => {
    const isOwn = qualifier === undefined && area.startColumn <= total.column && area.endColumn >= total.column;
    const read = { ...area, startRow: Math.max(area.startRow, startRow), endRow: Math.min(area.endRow, endRow) };
    return isOwn && read.endRow >= read.startRow ? read : [];
  });
  return areas.length > 0 ? { ...total, areas } : undefined;
}

const isRange = ({ startRow, endRow }: CellArea) => endRow > startRow;

/** A group may have a single record. */
const isSum = ({ formula, areas }: Reading) => /\bSUBTOTAL\(/i.test(formula) || areas.length > 1 || areas.some(isRange);

/** What formulas of this row read above themselves. Nothing for a record's, which is like the one above. */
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
  Array.from({ length: endColumn - startColumn + 1 }, (_, at) => sheet.getSheet().getCellRaw(row, startColumn + at));

/** Whether a row below a list is none of its records. */
export const readsAbove = (sheet: FWorksheet, list: CellArea, row: number) =>
  readingsAbove(sheet, list, row).some(isSum);

const PLAIN_TOTAL = /(合\s*计|总\s*计|小\s*计)\s*([(（][^()（）]*[)）])?\s*[:：]?\s*$|^\s*(grand |sub)?total\s*:?\s*$/i;

const TOTALS = /^\s*(合\s*计|总\s*计|小\s*计|总\s*和|平均|((grand |sub)?total|sum|average)\b)/i;

/** By its first text, which may begin with the name of a group. In lists that other programs wrote, totals are plain numbers. */
export function namesTotals(cells: readonly Nullable<ICellData>[]): boolean {
  const text = cells.find((cell) => typeof cell?.v === "string" && cell.v.trim())?.v;
  return typeof text === "string" && (TOTALS.test(text) || PLAIN_TOTAL.test(text));
}

/**
 * Whether a row is a total without a formula, which only the texts before its first amount tell. They end in a total's name,
 * which may follow that of a group. A record can begin with one, such as a company's.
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
 * Lines below totals, such as an advance and what is left of it, or who made the list, have few cells or only texts. A
 * record is filled in more than half of the columns, or has a formula like the one above.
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

/** Whether the records that it adds up begin below another total. */
function isOfGroup(sheet: FWorksheet, list: CellArea, { areas }: Reading): boolean {
  // In a row of two cells, nothing tells a record from an advance or a tax.
  const isNarrow = list.endColumn - list.startColumn < 2;
  return areas.every(
    ({ startRow }) =>
      startRow > list.startRow + 1 &&
      readsAbove(sheet, list, startRow - 1) &&
      (isNarrow || isRecord(sheet, list, startRow)),
  );
}

/**
 * Totals below a list are none of its records, nor is anything below them: sorted in among them, they would lose what they
 * add up. Where each group has one, they belong to the list.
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
      // A sum and its tax are added up too, and are no records.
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
        // Nothing says what such a total adds up, but it has to be something.
        (isPlain && rowCells(sheet, list, row).some((cell) => typeof cell?.v === "number")))
    )
      break;
  }
  const hasGroups = isPlain && plainTotalsIn(sheet, { ...list, startRow: list.startRow + 1, endRow }).length > 0;
  return { ...list, endRow: hasGroups ? (lastTotal ?? endRow) : endRow };
}

/** The totals that stand among these rows, such as one for each group. Those without a formula have none here either. */
export function totalsAmong(runtime: GridRuntime, sheet: FWorksheet, rows: CellArea): readonly Total[] {
  const found = plainTotalsIn(sheet, rows);
  const sums = new Map<number, RegExp>();
  const shared = sharedFormulasOn(runtime, sheet.getSheet());
  cellsWithFormulas(runtime, sheet.getSheet()).forValue((row, column, { f, si }) => {
    const written = f ? { f, column } : shared.get(si ?? "");
    if (!written || !areaContains(rows, row, column)) return;
    // In a long list, each record has formulas, too many to take them all apart.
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

/** Records that were put below a list without a gap belong to it. */
export function withRecordsBelow(sheet: FWorksheet, list: CellArea): CellArea {
  let { endRow } = list;
  const isFilled = (row: number) => rowCells(sheet, list, row).some(hasContent);
  while (isFilled(endRow + 1) && !isTotal(sheet, list, endRow + 1)) endRow++;
  return { ...list, endRow };
}

export interface LastRecords extends Pick<CellArea, "startColumn" | "endColumn"> {
  /** The latest first. */
  readonly rows: readonly number[];
}

/**
 * The last records of the list that ends right above a cell: they say what a new one there looks like. An empty row ends a
 * list, and so does a total. None where they are too few to say anything.
 */
export function recordsRightAbove(sheet: FWorksheet, row: number, column: number): LastRecords | undefined {
  const rows = rowsAbove(row);
  const lines = rows.map((at) => cellsInRow(sheet, at));
  // A column in which no record has anything yet still has the list's format.
  const isPart = (at: number) =>
    lines.some((line) => hasContent(line[at]) || line[at]?.s) || sheet.getSheet().getMergedCell(row - 1, at) !== null;
  if (row === 0 || !isPart(column)) return undefined;
  const list = { startRow: 0, endRow: row - 1, startColumn: column, endColumn: column };
  while (list.startColumn > 0 && isPart(list.startColumn - 1)) list.startColumn--;
  while (isPart(list.endColumn + 1)) list.endColumn++;
  const end = rows.findIndex((at) => !rowCells(sheet, list, at).some(hasContent) || isTotal(sheet, list, at));
  const records = end < 0 ? rows : rows.slice(0, end);
  const { startColumn, endColumn } = list;
  return records.length < FEWEST_ALIKE ? undefined : { startColumn, endColumn, rows: records };
}

/** Two cells in a longer list are no list, but a short one may have no more. */
function isWholeList(sheet: FWorksheet, { startRow, endRow, startColumn: column }: CellArea): boolean {
  if (endRow - startRow !== 1) return endRow - startRow > 1;
  const above = sheet.getSheet().getCellRaw(startRow - 1, column);
  const kindOf = (row: number) => [kindAt(sheet, row, column), Boolean(formulaAt(sheet, row, column))].join();
  return !hasContent(above) || kindOf(startRow - 1) !== kindOf(startRow);
}

interface GrownTotal extends Total {
  /** What it adds up. */
  readonly ranges: CellArea;
}

interface NewRecords extends Pick<CellArea, "startRow" | "endRow"> {
  /** In which they have got cells like those above. */
  readonly columns: readonly number[];
}

/**
 * The formula with new records in its ranges that ended right above them. What `$` holds stays, and so does a range that is
 * as long as one that stays: they belong together.
 */
function grown(sheet: FWorksheet, total: Total, { startRow, endRow }: NewRecords): GrownTotal | undefined {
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
 * The formulas of these rows that take in new records, all at once: one that waited for a record's own amount would lose
 * another's as soon as the two change places. They are records once a total reads what was entered, or more than one of
 * their cells is like those above. What a formula reads by itself is none: a tax rate between the amounts and their total is
 * no amount.
 */
export function totalsWith(sheet: FWorksheet, rows: readonly number[], records: NewRecords): readonly Total[] {
  const { startRow, endRow } = records;
  const formulas = rows.flatMap((row) =>
    columnsFilledIn(sheet, row).flatMap((column): Total | [] => {
      const formula = ownFormulaAt(sheet, row, column);
      return formula ? { row, column, formula } : [];
    }),
  );
  const totals = formulas.flatMap((total) => grown(sheet, total, records) ?? []);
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
