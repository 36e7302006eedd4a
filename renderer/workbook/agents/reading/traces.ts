/** Which cells a formula reads, and which formulas read a cell. */
import {
  areaAddress,
  areaContains,
  areaOnSheet,
  type CellScalar,
  cellAddress,
  cellArea,
  cellCountOf,
  parseCell,
} from "../../../../shared/workbook/index.ts";
import { readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellKey, mapAreaToCurrent, type StructuralOp, toCurrentIndex } from "../../journal/index.ts";
import { isSheetInGrid } from "../../reading/index.ts";
import { hostSheetId, type LazyWorkbook } from "../../view/index.ts";
import type { DependentsResult, FoundCell, Precedent, PrecedentsResult, SheetEntry } from "../tool-host.ts";
import {
  engineCells,
  findSheet,
  listSheets,
  NO_WORKBOOK,
  openedFile,
  readShownCells,
  sheetDimensions,
  type WorkbookAccess,
} from "./access.ts";

const MAX_DEPENDENTS = 200;

interface FormulaCell {
  readonly row: number;
  readonly column: number;
  readonly formula: string;
  readonly value: CellScalar;
  /**
   * Whether the formula comes from the file. Its references don't include later insertions and removals of rows and
   * columns.
   */
  readonly fromFile: boolean;
}

interface SheetFormulas {
  readonly cells: readonly FormulaCell[];
  readonly isComplete: boolean;
}

async function formulasInFile(state: LazyWorkbook, sheetId: string): Promise<SheetFormulas> {
  const { editJournal, file } = state;
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const edits = editJournal.cells.get(sheetId);
  const read = await window.workbookHost.readWorkbookFormulas({
    sessionId: file.sessionId,
    sheetId: hostSheetId(state, sheetId),
  });
  const cells = read.cells.flatMap(({ row: fileRow, column: fileColumn, formula, value }): FormulaCell[] => {
    const [row, column] = [toCurrentIndex(ops, "row", fileRow), toCurrentIndex(ops, "column", fileColumn)];
    if (row === undefined || column === undefined || !formula || edits?.get(cellKey(row, column))?.hasValue) return [];
    return [{ row, column, formula, value, fromFile: true }];
  });
  for (const { row, column, formula, value } of edits?.values() ?? [])
    if (formula) cells.push({ row, column, formula, value, fromFile: false });
  return { cells, isComplete: read.indexingComplete && !read.truncated };
}

async function formulasOf(access: WorkbookAccess, sheet: SheetEntry): Promise<SheetFormulas> {
  const state = openedFile(access);
  if (state && !isSheetInGrid(state, sheet.id)) return formulasInFile(state, sheet.id);
  const stored = state ? undefined : access.engine.getSnapshot().sheets.find(({ id }) => id === sheet.id);
  const { rows, columns } = sheetDimensions(access, sheet.id);
  const all = stored
    ? engineCells(access, stored)
    : (
        await readShownCells(access, sheet.id, {
          startRow: 0,
          startColumn: 0,
          endRow: Math.max(0, rows - 1),
          endColumn: Math.max(0, columns - 1),
        })
      ).entries();
  const cells = all.flatMap(({ row, column, cell }) =>
    cell.formula === undefined ? [] : { row, column, formula: cell.formula, value: cell.value, fromFile: false },
  );
  return { cells, isComplete: true };
}

interface TracedCell {
  readonly sheet: SheetEntry;
  readonly row: number;
  readonly column: number;
  /** The insertions and removals of rows and columns in the formula's sheet. */
  readonly ops: readonly StructuralOp[];
}

function readsCell({ formula, fromFile }: FormulaCell, formulaSheet: SheetEntry, traced: TracedCell): boolean {
  const { sheet, row, column, ops } = traced;
  const name = fromFile ? (sheet.fileName ?? sheet.name) : sheet.name;
  return readFormulaReferences(formula).some(({ qualifier, area }) => {
    if (qualifier === undefined ? formulaSheet.id !== sheet.id : !sheetNameMatches(qualifier, name)) return false;
    const current = fromFile ? mapAreaToCurrent(ops, area) : area;
    return current !== undefined && areaContains(current, row, column);
  });
}

export async function traceDependents(
  access: WorkbookAccess,
  sheetId: string | undefined,
  address: string,
): Promise<DependentsResult> {
  const empty = { dependents: [], truncated: false, incompleteSheets: [] };
  const list = listSheets(access);
  if (!list) return { ...empty, error: NO_WORKBOOK };
  const sheet = list.sheets.find(({ id }) => id === (sheetId ?? list.activeId));
  if (!sheet) return { ...empty, error: `Unknown sheet: ${sheetId}` };
  const cell = parseCell(address);
  if (!cell) return { ...empty, error: `Cannot parse cell address: ${address}` };
  const ops = openedFile(access)?.editJournal.structuralOps.get(sheet.id) ?? [];
  const traced: TracedCell = { sheet, ...cell, ops };
  const dependents: FoundCell[] = [];
  const incompleteSheets: string[] = [];
  for (const other of list.sheets) {
    const { cells, isComplete } = await formulasOf(access, other).catch(() => ({ cells: [], isComplete: false }));
    if (!isComplete) incompleteSheets.push(other.name);
    for (const found of cells) {
      const isItself = other.id === sheet.id && found.row === cell.row && found.column === cell.column;
      if (isItself || !readsCell(found, other, traced)) continue;
      if (dependents.length === MAX_DEPENDENTS) return { dependents, truncated: true, incompleteSheets };
      const { row, column, formula, value } = found;
      dependents.push({ sheetName: other.name, address: cellAddress(row, column), formula, value });
    }
  }
  return { dependents, truncated: false, incompleteSheets };
}

export async function tracePrecedents(
  access: WorkbookAccess,
  sheetId: string | undefined,
  address: string,
): Promise<PrecedentsResult> {
  const sheet = findSheet(access, sheetId);
  const { row = 0, column = 0 } = parseCell(address) ?? {};
  const at = cellArea(row, column);
  const { formula } = (await readShownCells(access, sheet.id, at)).at(row, column);
  if (formula === undefined) return { precedents: [] };
  const sheets = listSheets(access)?.sheets ?? [];
  const precedents = new Map<string, Precedent>();
  for (const { qualifier, area } of readFormulaReferences(formula)) {
    const other = qualifier === undefined ? sheet : sheets.find(({ name }) => sheetNameMatches(qualifier, name));
    // Whole columns and rows are limited to the used range.
    const size = other && sheetDimensions(access, other.id);
    const used = size ? areaOnSheet(area, size.rows, size.columns) : area;
    const [sheetName, range] = [other?.name ?? qualifier ?? "", areaAddress(used)];
    const key = `${sheetName}!${range}`;
    if (precedents.has(key)) continue;
    const single = other && cellCountOf(used) === 1 ? await readShownCells(access, other.id, used) : undefined;
    precedents.set(key, {
      sheetName,
      range,
      ...(single && { cell: single.at(used.startRow, used.startColumn) }),
    });
  }
  return { formula, precedents: [...precedents.values()] };
}
