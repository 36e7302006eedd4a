import type { ICellData, IStyleData } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { isSameJson } from "../../../../shared/index.ts";
import {
  areaAddress,
  areaAround,
  type CellArea,
  type CellScalar,
  cellCountOf,
  cellKey,
  parseCell,
} from "../../../../shared/workbook/index.ts";
import { DAYS_FROM_1900, readsThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import { formatFromInputs, formulasOfCopies } from "../../formulas/index.ts";
import { formatAt, hasContent, makeRoom } from "../../grid/index.ts";
import { keepArea } from "../../journal/index.ts";
import { type CellRecord, EMPTY_CELL, type PlacedRecord } from "../../reading/index.ts";
import { describeReplaced, formulasAsValues, repeatBlock, replaceRichText, replaceText } from "../cell-changes.ts";
import { assertExpected } from "../cell-text.ts";
import { assertSortable, assertUncovered } from "../merged-cells.ts";
import { enteredCell, isDigits, plannedCell } from "../planned-cell.ts";
import { areaOf, checkSetRange, copyDestination, layOutValues, MAX_WRITTEN_CELLS } from "../range-checks.ts";
import { sortedRows, sortSpecOf } from "../sorting.ts";
import { gridContent, ownStyles, type PlacedCell, styleInPlaceOf, writeGridCells } from "./grid-cells.ts";
import { type Executors, type PlanTarget, sheetOf } from "./target.ts";

export function cellAt(address: string): { row: number; column: number } {
  const cell = parseCell(address);
  if (!cell) throw new Error(`Cannot parse cell address: ${address}`);
  return cell;
}

async function readCell(target: PlanTarget, sheetId: string, address: string): Promise<CellRecord> {
  const { row, column } = cellAt(address);
  const cells = await target.readCells(sheetId, areaOf(address));
  target.assertCurrent();
  return cells.at(row, column);
}

/** Writes contents into cells, but not into those hidden by a merge, where nobody would find them. */
function writeContents(target: PlanTarget, sheet: FWorksheet, cells: readonly PlacedCell[]): void {
  assertUncovered(
    sheet.getSheet().getMergeData(),
    cells.filter(({ data }) => hasContent(data)),
  );
  writeGridCells(target, sheet, cells);
}

function write(target: PlanTarget, sheetId: string, cells: readonly PlacedRecord[]): void {
  writeContents(
    target,
    sheetOf(target, sheetId),
    cells.map(({ row, column, cell }) => ({ row, column, data: gridContent(cell) })),
  );
}

const withFormat = (data: ICellData, format: string | undefined): ICellData =>
  format === undefined ? data : { ...data, s: { n: { pattern: format } } };

interface AddressedValue {
  readonly address: string;
  readonly value: CellScalar;
}

/** Reads the cells that are given digits, since it depends on them whether these are a number. */
async function readReplaced(target: PlanTarget, sheetId: string, values: readonly AddressedValue[]) {
  const [first, ...others] = values.flatMap(({ address, value }) => (isDigits(value) ? areaOf(address) : []));
  return first && readArea(target, sheetId, others.reduce(areaAround, first), "set_range");
}

/** Enters a value as if a person had typed it. */
async function enter(target: PlanTarget, sheetId: string, values: readonly AddressedValue[]): Promise<void> {
  const replaced = await readReplaced(target, sheetId, values);
  const sheet = sheetOf(target, sheetId);
  const { date1904 } = target.state.file;
  const placed = values.map(({ address, value }) => {
    const { row, column } = cellAt(address);
    const planned = plannedCell(value, replaced?.at(row, column));
    if (!planned.written) return { row, column, data: gridContent(planned) };
    const { cell, format } = enteredCell(planned, formatAt(sheet.getSheet(), row, column));
    const isDay = date1904 && cell.date !== undefined;
    const data = gridContent(isDay ? { value: Number(cell.value) - DAYS_FROM_1900 } : cell);
    return { row, column, data: withFormat(data, format) };
  });
  writeContents(target, sheet, placed);
  takeFormats(target, sheet, placed);
}

/** Gives new formulas the number formats of their inputs, as with formulas that people type. */
function takeFormats(target: PlanTarget, sheet: FWorksheet, written: readonly PlacedCell[]): void {
  const formats = new Map<number, string>();
  const looks: PlacedCell[] = [];
  for (const { row, column, data } of written) {
    const pattern =
      data.f &&
      formatFromInputs(target.workbook.getWorkbook(), sheet.getSheet(), { row, column }, data.f, target.state, formats);
    if (!pattern) continue;
    formats.set(cellKey(row, column), pattern);
    looks.push({ row, column, data: { s: { n: { pattern } } } });
  }
  writeGridCells(target, sheet, looks);
}

/** The text of a cell with the formats of its parts, if these have their own. */
const partsAt = (sheet: FWorksheet, row: number, column: number) => sheet.getSheet().getCellRaw(row, column)?.p;

const at = (address: string, cell: CellRecord): PlacedRecord => ({ ...cellAt(address), cell });

async function readArea(target: PlanTarget, sheetId: string, area: CellArea, op: string) {
  if (cellCountOf(area) > MAX_WRITTEN_CELLS)
    throw new Error(`${op} range ${areaAddress(area)} covers more than 200,000 cells — change it in several ranges.`);
  const cells = await target.readCells(sheetId, area);
  target.assertCurrent();
  return cells;
}

interface Block {
  readonly sheetId: string;
  readonly area: CellArea;
}

/** Copies a block of cells, and replaces both contents and formats of the target. */
async function copyBlock(target: PlanTarget, from: Block, to: Block): Promise<void> {
  // Formats are known only for loaded cells, and loading the target may unload some of the source.
  await target.load(from.sheetId, from.area);
  const sourceSheet = sheetOf(target, from.sheetId);
  const sourceStyle = ownStyles(target, sourceSheet);
  const looks = new Map<number, { readonly style: IStyleData | null; readonly parts: ICellData["p"] }>();
  for (let row = from.area.startRow; row <= from.area.endRow; row++)
    for (let column = from.area.startColumn; column <= from.area.endColumn; column++)
      looks.set(cellKey(row, column), { style: sourceStyle(row, column), parts: partsAt(sourceSheet, row, column) });
  let source = await target.readCells(from.sheetId, from.area);
  if (source.entries().some(({ cell }) => cell.formula && readsThisRow(cell.formula))) {
    // Some formulas are copied as values, so their results are needed.
    await target.settle();
    source = await target.readCells(from.sheetId, from.area);
  }
  await target.load(to.sheetId, to.area);
  target.assertCurrent();
  const sheet = sheetOf(target, to.sheetId);
  makeRoom(sheet, to.area);
  const styleBefore = ownStyles(target, sheet);
  const formulaOfCopy = formulasOfCopies(
    target.state,
    { sheetName: sourceSheet.getSheetName(), area: from.area },
    sheet.getSheetName(),
  );
  const placed = repeatBlock(from.area, to.area, from.sheetId === to.sheetId, source.at, formulaOfCopy).map(
    ({ row, column, cell, sourceRow, sourceColumn }) => {
      const before = styleBefore(row, column);
      const { style = null, parts } = looks.get(cellKey(sourceRow, sourceColumn)) ?? {};
      const s = before || style ? { s: styleInPlaceOf(before, style) } : {};
      return { row, column, data: { ...gridContent(cell, parts), ...s } };
    },
  );
  writeContents(target, sheet, placed);
}

export const CELL_EXECUTORS = {
  async set_cell(target, { sheetId, address, value, expectedValue }) {
    if (expectedValue !== undefined)
      assertExpected(address, await readCell(target, sheetId, address), { expectedValue });
    await enter(target, sheetId, [{ address, value }]);
  },

  async set_formula(target, { sheetId, address, formula, expectedFormula }) {
    if (expectedFormula !== undefined)
      assertExpected(address, await readCell(target, sheetId, address), { expectedFormula });
    await enter(target, sheetId, [{ address, value: formula }]);
  },

  clear_cell: (target, { sheetId, address }) => write(target, sheetId, [at(address, EMPTY_CELL)]),

  set_range: (target, op) => enter(target, op.sheetId, layOutValues(checkSetRange(op), op.values)),

  async clear_range(target, { sheetId, range }) {
    const cells = await target.readCells(sheetId, areaOf(range));
    target.assertCurrent();
    write(
      target,
      sheetId,
      cells.entries().map((entry) => ({ ...entry, cell: EMPTY_CELL })),
    );
  },

  fill_range: (target, { sheetId, sourceSheetId = sheetId, source, target: filled }) =>
    copyBlock(target, { sheetId: sourceSheetId, area: areaOf(source) }, { sheetId, area: areaOf(filled) }),

  copy_range: (target, op) =>
    copyBlock(
      target,
      { sheetId: op.sourceSheetId ?? op.sheetId, area: areaOf(op.source) },
      { sheetId: op.sheetId, area: copyDestination(op) },
    ),

  async convert_to_values(target, { op, sheetId, range }) {
    await target.settle();
    const cells = await readArea(target, sheetId, areaOf(range), op);
    write(target, sheetId, formulasAsValues(cells.entries()));
  },

  /** Formats move with their cells, as when people sort. Otherwise, 0.12 might appear as an amount. */
  async sort_range(target, op) {
    const cells = await readArea(target, op.sheetId, areaOf(op.range), op.op);
    const { area, rows } = sortedRows(sortSpecOf(op), (address) => {
      const { row, column } = cellAt(address);
      return cells.at(row, column);
    });
    await target.load(op.sheetId, area);
    target.assertCurrent();
    const sheet = sheetOf(target, op.sheetId);
    assertSortable(sheet.getSheet().getMergeData(), area);
    const styleAt = ownStyles(target, sheet);
    const placed: PlacedCell[] = [];
    rows.forEach((from, at) => {
      const row = area.startRow + at;
      for (let column = area.startColumn; from !== row && column <= area.endColumn; column++) {
        const [before, after] = [styleAt(row, column), styleAt(from, column)];
        const isSame = isSameJson(before, after);
        const look = isSame ? {} : { s: styleInPlaceOf(before, after) };
        const content = gridContent(cells.at(from, column), partsAt(sheet, from, column));
        placed.push({ row, column, data: { ...content, ...look } });
      }
    });
    if (placed.length > 0) target.sorted.push(keepArea(target.state.editJournal, op.sheetId, area));
    writeGridCells(target, sheet, placed);
  },

  async find_replace(target, op) {
    const cells = await target.readCells(op.sheetId, areaOf(op.range));
    target.assertCurrent();
    const replaced = replaceText(cells, op, target.state.file.date1904 === true);
    const sheet = sheetOf(target, op.sheetId);
    const placed = replaced.map(({ row, column, cell, format }) => {
      const parts = partsAt(sheet, row, column);
      return { row, column, data: withFormat(gridContent(cell, parts && replaceRichText(parts, op)), format) };
    });
    writeGridCells(target, sheet, placed);
    target.findings.push(describeReplaced(op, placed.length));
  },
} satisfies Partial<Executors>;
