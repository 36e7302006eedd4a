import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { areaContains, type CellArea, parseCell } from "../../../../shared/workbook/index.ts";
import { endOf, visibleRange } from "../../grid/index.ts";
import {
  type AreaCells,
  areaCells,
  type CellRecord,
  type PlacedRecord,
  readFileCells,
  readGridCell,
} from "../../reading/index.ts";
import type { EngineSheet, WorkbookSessionEngine } from "../../untitled/index.ts";
import { type LazyWorkbook, sheetExtent, type ViewContext } from "../../view/index.ts";
import type { SheetEntry, SheetList } from "../tool-host.ts";

/** Access to the workbook that is visible when a function is called: a file, or the page's own workbook. */
export interface WorkbookAccess {
  readonly view: ViewContext;
  readonly engine: WorkbookSessionEngine;
  /** Loads cells of the file into the grid, including their formats. Returns false if that isn't possible. */
  loadRange(sheet: FWorksheet, area: CellArea): Promise<boolean>;
}

export const NO_WORKBOOK = "No workbook is currently open.";

export function shownWorkbook({ view }: WorkbookAccess): FWorkbook | undefined {
  return view.gridRef.current?.api.getActiveWorkbook() ?? undefined;
}

export function openedFile({ view }: WorkbookAccess): LazyWorkbook | undefined {
  return view.lazyWorkbookRef.current;
}

export function listSheets(access: WorkbookAccess): SheetList | undefined {
  const workbook = shownWorkbook(access);
  const state = openedFile(access);
  const activeId = workbook?.getActiveSheet()?.getSheetId();
  if (!state) {
    const { sheets } = access.engine.getSnapshot();
    const first = sheets.find(({ id }) => id === activeId) ?? sheets[0];
    return first && { sheets: sheets.map(({ id, name }) => ({ id, name })), activeId: first.id };
  }
  if (!workbook || activeId === undefined) return undefined;
  const inFile = new Map(state.file.sheets.map(({ id, name }) => [id, name]));
  const sheets = workbook.getSheets().map((sheet): SheetEntry => {
    const id = sheet.getSheetId();
    const fileName = inFile.get(id);
    return { id, name: sheet.getSheetName(), ...(fileName !== undefined && { fileName }) };
  });
  return { sheets, activeId };
}

/** The given sheet, or the active one. */
export function findSheet(access: WorkbookAccess, sheetId?: string): SheetEntry {
  const list = listSheets(access);
  if (!list) throw new Error(NO_WORKBOOK);
  const sheet = list.sheets.find(({ id }) => id === (sheetId ?? list.activeId));
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  return sheet;
}

export function gridSheet(access: WorkbookAccess, sheetId?: string): FWorksheet | undefined {
  const workbook = shownWorkbook(access);
  return (sheetId === undefined ? workbook?.getActiveSheet() : workbook?.getSheetBySheetId(sheetId)) ?? undefined;
}

export function sheetDimensions(access: WorkbookAccess, sheetId: string): { rows: number; columns: number } {
  const state = openedFile(access);
  if (!state) return usedByCells(access.engine.getSnapshot().sheets.find(({ id }) => id === sheetId));
  const stored = sheetExtent(state, sheetId) ?? { rows: 0, columns: 0 };
  const sheet = gridSheet(access, sheetId);
  // Cells that were written beyond the file's used range count too.
  const end = sheet && endOf(sheet);
  return {
    rows: Math.max(stored.rows, (end?.row ?? -1) + 1),
    columns: Math.max(stored.columns, (end?.column ?? -1) + 1),
  };
}

function usedByCells(sheet: EngineSheet | undefined): { rows: number; columns: number } {
  let [rows, columns] = [0, 0];
  for (const address of sheet?.cells.keys() ?? []) {
    const cell = parseCell(address);
    rows = Math.max(rows, (cell?.row ?? -1) + 1);
    columns = Math.max(columns, (cell?.column ?? -1) + 1);
  }
  return { rows, columns };
}

/** Adds a formula's result from the grid where the page's own workbook doesn't keep it. */
function withResult(
  access: WorkbookAccess,
  sheetId: string,
  row: number,
  column: number,
  cell: CellRecord,
): CellRecord {
  if (cell.formula === undefined || cell.value !== null) return cell;
  const sheet = gridSheet(access, sheetId);
  return sheet ? { ...cell, value: readGridCell(sheet, row, column).value } : cell;
}

/** The cells of a sheet of the page's own workbook, in its order. */
export function engineCells(access: WorkbookAccess, { id, cells }: EngineSheet, area?: CellArea): PlacedRecord[] {
  return [...cells].flatMap(([address, cell]) => {
    const { row = -1, column = -1 } = parseCell(address) ?? {};
    if (area && !areaContains(area, row, column)) return [];
    return { row, column, cell: withResult(access, id, row, column, cell) };
  });
}

/**
 * Loads the visible area again. For large files, the grid has only one area of each sheet, which may be another one
 * after a read.
 */
export async function restoreSight(access: WorkbookAccess): Promise<void> {
  const state = openedFile(access);
  const sheet = gridSheet(access);
  if (!state || state.formulaMode || !sheet) return;
  const visible = visibleRange(sheet);
  if (visible) await access.loadRange(sheet, visible);
}

export async function readShownCells(access: WorkbookAccess, sheetId: string, area: CellArea): Promise<AreaCells> {
  const state = openedFile(access);
  const workbook = shownWorkbook(access);
  if (state) {
    const runtime = access.view.gridRef.current;
    if (!workbook || !runtime) throw new Error(NO_WORKBOOK);
    return readFileCells(runtime, { workbook, state }, sheetId, area);
  }
  const sheet = access.engine.getSnapshot().sheets.find(({ id }) => id === sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  return areaCells(engineCells(access, sheet, area));
}
