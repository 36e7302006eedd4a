import {
  areaAddress,
  areaContains,
  type CellArea,
  type CellScalar,
  cellAddress,
  parseCell,
} from "../../../shared/workbook/index.ts";
import {
  areaOf,
  assertExpected,
  checkCopyRange,
  checkFillRange,
  checkSetRange,
  copyDestination,
  describeReplaced,
  enteredCell,
  formulasAsValues,
  layOutValues,
  plannedCell,
  repeatBlock,
  replaceText,
  sortedRows,
  sortSpecOf,
} from "../plans/index.ts";
import { type AreaCells, areaCells, type CellRecord, EMPTY_CELL, type PlacedRecord } from "../reading/index.ts";
import { type Draft, type DraftSheet, draftSheet, formatAt, type SessionOperations } from "./draft.ts";

function read(draft: Draft, sheetId: string, area: CellArea): AreaCells {
  const found = [...draftSheet(draft, sheetId).cells].flatMap(([address, cell]): PlacedRecord[] => {
    const { row = -1, column = -1 } = parseCell(address) ?? {};
    if (!areaContains(area, row, column)) return [];
    const isUncomputed = cell.formula !== undefined && cell.value === null;
    return [{ row, column, cell: isUncomputed ? { ...cell, value: draft.resultOf(sheetId, address) } : cell }];
  });
  return areaCells(found, (row, column) => formatAt(draftSheet(draft, sheetId), row, column));
}

function write(draft: Draft, sheetId: string, changes: readonly PlacedRecord[]): void {
  const { cells } = draftSheet(draft, sheetId);
  for (const { row, column, cell } of changes) put(cells, cellAddress(row, column), cell);
}

function put(cells: Map<string, CellRecord>, address: string, cell: CellRecord): void {
  if (cell.value === null && cell.formula === undefined) cells.delete(address);
  else cells.set(address, cell);
}

function enter(sheet: DraftSheet, address: string, value: CellScalar): void {
  const planned = plannedCell(value, sheet.cells.get(address));
  const { row = -1, column = -1 } = (planned.written && parseCell(address)) ?? {};
  const { cell, format } = enteredCell(planned, planned.written && formatAt(sheet, row, column));
  put(sheet.cells, address, cell);
  if (format !== undefined) sheet.styles.push([address, { numberFormat: format }]);
}

/** Moves formats with sorted rows. Borders stay, since they may be a frame around all rows. */
function moveFormats(sheet: DraftSheet, area: CellArea, rows: readonly number[]): void {
  const height = area.endRow - area.startRow + 1;
  sheet.styles = sheet.styles.flatMap((entry) => {
    const [range, { border, ...look }] = entry;
    const own = areaOf(range);
    const isInside = (row: number) => row >= own.startRow && row <= own.endRow;
    const left = Math.max(own.startColumn, area.startColumn);
    const right = Math.min(own.endColumn, area.endColumn);
    const targets = rows.flatMap((from, at) => (isInside(from) ? [area.startRow + at] : []));
    const isUnmoved = left > right || targets.length === 0 || targets.length === height;
    if (isUnmoved || Object.keys(look).length === 0) return [entry];
    const place = (part: CellArea): DraftSheet["styles"] =>
      part.startRow <= part.endRow && part.startColumn <= part.endColumn ? [[areaAddress(part), look]] : [];
    const middle = { startRow: Math.max(own.startRow, area.startRow), endRow: Math.min(own.endRow, area.endRow) };
    return [
      ...(border === undefined ? [] : ([[range, { border }]] satisfies DraftSheet["styles"])),
      ...place({ ...own, endRow: middle.startRow - 1 }),
      ...place({ ...own, startRow: middle.endRow + 1 }),
      ...place({ ...own, ...middle, endColumn: left - 1 }),
      ...place({ ...own, ...middle, startColumn: right + 1 }),
      ...targets.flatMap((row) => place({ startRow: row, endRow: row, startColumn: left, endColumn: right })),
    ];
  });
}

function repeat(
  draft: Draft,
  from: { sheetId: string; area: CellArea },
  to: { sheetId: string; area: CellArea },
): void {
  const source = read(draft, from.sheetId, from.area);
  write(draft, to.sheetId, repeatBlock(from.area, to.area, from.sheetId === to.sheetId, source.at));
}

export const CELL_CHANGES = {
  set_cell(draft, { sheetId, address, value, expectedValue }) {
    const sheet = draftSheet(draft, sheetId);
    assertExpected(address, sheet.cells.get(address) ?? EMPTY_CELL, { expectedValue });
    enter(sheet, address, value);
  },
  set_formula(draft, { sheetId, address, formula, expectedFormula }) {
    const { cells } = draftSheet(draft, sheetId);
    assertExpected(address, cells.get(address) ?? EMPTY_CELL, { expectedFormula });
    put(cells, address, { value: null, formula });
  },
  clear_cell: (draft, { sheetId, address }) => void draftSheet(draft, sheetId).cells.delete(address),
  set_range(draft, op) {
    const sheet = draftSheet(draft, op.sheetId);
    for (const { address, value } of layOutValues(checkSetRange(op), op.values)) enter(sheet, address, value);
  },
  clear_range(draft, { sheetId, range }) {
    const filled = read(draft, sheetId, areaOf(range)).entries();
    write(
      draft,
      sheetId,
      filled.map((entry) => ({ ...entry, cell: EMPTY_CELL })),
    );
  },
  fill_range(draft, op) {
    checkFillRange(op);
    const sheetId = op.sourceSheetId ?? op.sheetId;
    repeat(draft, { sheetId, area: areaOf(op.source) }, { sheetId: op.sheetId, area: areaOf(op.target) });
  },
  copy_range(draft, op) {
    checkCopyRange(op);
    const sheetId = op.sourceSheetId ?? op.sheetId;
    repeat(draft, { sheetId, area: areaOf(op.source) }, { sheetId: op.sheetId, area: copyDestination(op) });
  },
  convert_to_values(draft, { sheetId, range }) {
    write(draft, sheetId, formulasAsValues(read(draft, sheetId, areaOf(range)).entries()));
  },
  sort_range(draft, op) {
    const sheet = draftSheet(draft, op.sheetId);
    const before = new Map(sheet.cells);
    const { area, rows } = sortedRows(sortSpecOf(op), (address) => before.get(address) ?? EMPTY_CELL);
    rows.forEach((from, at) => {
      for (let column = area.startColumn; column <= area.endColumn; column++)
        put(sheet.cells, cellAddress(area.startRow + at, column), before.get(cellAddress(from, column)) ?? EMPTY_CELL);
    });
    moveFormats(sheet, area, rows);
  },
  find_replace(draft, op) {
    const sheet = draftSheet(draft, op.sheetId);
    const replaced = replaceText(read(draft, op.sheetId, areaOf(op.range)), op, false);
    for (const { row, column, cell, format } of replaced) {
      const address = cellAddress(row, column);
      put(sheet.cells, address, cell);
      if (format !== undefined) sheet.styles.push([address, { numberFormat: format }]);
    }
    draft.findings.push(describeReplaced(op, replaced.length));
  },
} satisfies Partial<SessionOperations>;
