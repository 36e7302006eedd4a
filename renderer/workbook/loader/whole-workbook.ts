/** Loads all sheets of the file into the grid, whose engine then computes them. */
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import {
  type CellArea,
  MAX_RANGE_CELLS,
  type WorkbookRowRecord,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";
import { installSheetFeatures, showFileFilter } from "../features/index.ts";
import {
  adoptFileArrays,
  formulasToCompute,
  nameResolverOf,
  readFormulaTexts,
  recalculateAfterLoad,
} from "../formulas/index.ts";
import { cellKey, placeOfKey, toFileIndex } from "../journal/index.ts";
import { readScreens, settleFormulas } from "../reading/index.ts";
import { nextTask, sheetExtent, worksheetOf } from "../view/index.ts";
import { autoFitRows, wrappedRows } from "./auto-fit.ts";
import { applyMerges, applyRowMetadata } from "./cells/row-metadata.ts";
import { canGridCompute } from "./formula-mode.ts";
import type { LoadTask } from "./visible-window.ts";
import { writeWindow } from "./window-writer.ts";

/** Loads all sheets, beginning with the visible one. The host reads while the first screen is drawn. */
export async function loadWholeWorkbook(
  task: LoadTask,
  tell: (done: number) => void = () => {},
  untilDrawn?: Promise<void>,
): Promise<void> {
  const { state: lazy, workbook } = task;
  if (!workbook || lazy.flags.preloadComplete) return;
  const shown = workbook.getActiveSheet().getSheetId();
  const sheets = [...lazy.file.sheets].sort((a, b) => Number(b.id === shown) - Number(a.id === shown));
  const all = sumOf(sheets.map(({ rowCount }) => rowCount));
  let before = 0;
  for (const metadata of sheets) {
    const sheet = workbook.getSheetBySheetId(metadata.id);
    if (sheet) await loadSheet(task, sheet, metadata, (rows) => tell((before + rows) / all), untilDrawn);
    if (!task.isCurrent()) return;
    before += metadata.rowCount;
  }
  // Finding the formulas for the engine also takes a while, so the page can draw before.
  await nextTask();
  if (!task.isCurrent()) return;
  lazy.flags.preloadComplete = true;
  if (canGridCompute(lazy)) await handToEngine(task, workbook);
  else {
    lazy.formulaMode = false;
    lazy.closure.status = "unavailable";
    // Formulas that were typed during loading lacked some of their inputs until now.
    recalculateAfterLoad(task.runtime, { ...lazy, formulaText: new Map() });
  }
  performance.mark("workbook loaded");
}

/** The number of windows that are read with one request, since each request has a delay of its own. */
const WINDOWS_AT_ONCE = 10;
const SLICE_MS = 40;

async function loadSheet(
  task: LoadTask,
  sheet: FWorksheet,
  metadata: WorksheetMetadata,
  tell: (rows: number) => void,
  untilDrawn: Promise<void> | undefined,
): Promise<void> {
  const { state: lazy, runtime } = task;
  const { id } = metadata;
  let extent = sheetExtent(lazy, id);
  if (!extent || extent.rows === 0 || extent.columns === 0) return;
  const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / extent.columns));
  /**
   * Changes when rows or columns move, or when the file is saved. Cells that were read before may then have other
   * places.
   */
  const place = () => `${lazy.file.sessionId} ${lazy.editJournal.structuralOps.get(id)?.length ?? 0}`;
  let known = place();
  // These are collected and applied together, since each change makes the grid compute the positions of all rows.
  const rowRecords: WorkbookRowRecord[] = [];
  const mergedAreas: CellArea[] = [];
  const fitted: number[] = [];
  const readFrom = (first: number, { rows, columns }: { readonly rows: number; readonly columns: number }) => {
    const windows: CellArea[] = [];
    for (let startRow = first; startRow < rows && windows.length < WINDOWS_AT_ONCE; startRow += height)
      windows.push({ startRow, startColumn: 0, endRow: Math.min(rows, startRow + height) - 1, endColumn: columns - 1 });
    const reading = readScreens(lazy, id, windows);
    // The result may no longer be needed, so an error must not be reported as unhandled.
    reading.catch(() => {});
    return { windows, reading };
  };
  let ahead = readFrom(0, extent);
  await untilDrawn;
  let sliceEnd = performance.now() + SLICE_MS;
  for (let startRow = 0; startRow < extent.rows; ) {
    const { windows, reading } = ahead;
    const screens = await reading;
    // The next windows are requested early, so that the host reads while the page writes.
    const next = startRow + windows.length * height;
    if (next < extent.rows) ahead = readFrom(next, extent);
    for (const [at, window] of windows.entries()) {
      if (performance.now() > sliceEnd) {
        await nextTask();
        sliceEnd = performance.now() + SLICE_MS;
      }
      if (!task.isCurrent()) return;
      if (place() !== known) break;
      const read = screens[at]?.();
      startRow += height;
      if (!read) continue;
      const { cells, rows, merges } = read.screen;
      writeWindow(runtime, lazy, sheet, { window, cells, rows, metadata });
      for (const row of rows) rowRecords.push(row);
      for (const merge of merges) mergedAreas.push(merge);
      for (const row of wrappedRows(lazy, id, read.screen, window)) fitted.push(row);
      installSheetFeatures(runtime, lazy, id, read);
      tell(Math.min(startRow, extent.rows));
    }
    // After the last window, all rows are processed, so the page can draw before.
    if (startRow >= extent.rows) await nextTask();
    if (!task.isCurrent()) return;
    if (place() === known) continue;
    known = place();
    extent = sheetExtent(lazy, id) ?? extent;
    startRow = 0;
    ahead = readFrom(startRow, extent);
    for (const list of [rowRecords, mergedAreas, fitted]) list.length = 0;
  }
  applyRowMetadata(runtime, sheet, lazy, rowRecords);
  showFileFilter(runtime, lazy, sheet, true);
  applyMerges(runtime, sheet, lazy, mergedAreas);
  autoFitRows(runtime, sheet, fitted);
  lazy.loadedRanges.set(id, { startRow: 0, startColumn: 0, endRow: extent.rows - 1, endColumn: extent.columns - 1 });
}

async function handToEngine({ state: lazy, runtime, isCurrent }: LoadTask, workbook: FWorkbook): Promise<void> {
  for (const { id } of lazy.file.sheets) {
    const sheet = lazy.formulasOfFile.has(id) && workbook.getSheetBySheetId(id);
    if (!sheet) continue;
    const ops = lazy.editJournal.structuralOps.get(id) ?? [];
    const results = getOrCreate(lazy.cachedFormulaValues, id, () => new Map());
    adoptFileArrays(runtime, sheet, (row, column, value) => {
      const [fileRow, fileColumn] = [toFileIndex(ops, "row", row), toFileIndex(ops, "column", column)];
      if (fileRow !== undefined && fileColumn !== undefined) results.set(cellKey(fileRow, fileColumn), value);
    });
  }
  // The formulas are read now, since going through all cells would otherwise delay the first edit.
  void readFormulaTexts(formulasToCompute(runtime), nameResolverOf(runtime, lazy));
  await nextTask();
  if (!isCurrent()) return;
  recalculateAfterLoad(runtime, lazy);
  void fitComputedRows({ state: lazy, runtime, isCurrent }, workbook);
}

/**
 * Fits the heights of rows with rotated texts that depend on formulas. Some programs save these without results or
 * heights, and others with zeros as results.
 */
async function fitComputedRows(
  { state: lazy, runtime, isCurrent }: Pick<LoadTask, "state" | "runtime" | "isCurrent">,
  workbook: FWorkbook,
): Promise<void> {
  // Few workbooks have any, and asking each formula for its format would halt the page.
  if (!lazy.file.styles.some(({ textRotation }) => textRotation)) return;
  const found = workbook.getSheets().flatMap((sheet) => {
    const sheetId = sheet.getSheetId();
    if (worksheetOf(lazy, sheetId)?.defaultRowHeightFixed) return [];
    const rows = new Set<number>();
    for (const [key, result] of lazy.cachedFormulaValues.get(sheetId) ?? []) {
      const { row, column } = placeOfKey(key);
      const isKnown = result !== null && !lazy.file.calculateOnLoad;
      if (isKnown || rows.has(row) || lazy.rowRecords.get(sheetId)?.get(row)?.height !== undefined) continue;
      if (sheet.getSheet().getComposedCellStyle(row, column).tr?.a) rows.add(row);
    }
    return rows.size > 0 ? [{ sheet, rows: [...rows].sort((a, b) => a - b) }] : [];
  });
  if (found.length === 0) return;
  await settleFormulas(runtime, lazy, true);
  if (isCurrent()) for (const { sheet, rows } of found) autoFitRows(runtime, sheet, rows);
}
