/**
 * Computes workbooks with too many formulas for the grid's engine. After an edit, the host computes the visible
 * formulas that depend on it.
 */
import type { ICellData, Nullable } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { getOrCreate } from "../../../shared/index.ts";
import type {
  CellArea,
  CellScalar,
  WorkbookRecalcRequest,
  WorkbookRecalcResult,
} from "../../../shared/workbook/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { type GridRuntime, gridValue, visibleRange, whileWritingFile } from "../grid/index.ts";
import { cellKey, type EditJournal, placeOfKey, shiftCellMap } from "../journal/index.ts";
import { hostSheetId, isWorkbookBusy, type LazyWorkbook, type Ref, sheetExtent, warn } from "../view/index.ts";
import type { CellMatrix } from "./cells/cell-matrix.ts";
import { writeCells } from "./cells/write-cells.ts";
import { clampWindow } from "./clamp-window.ts";
import { type LoadTask, runSheetLoadTask } from "./visible-window.ts";

const t = defineMessages({
  oldResults: [
    "这个工作簿太大，部分公式显示的仍是修改前的结果。",
    "This workbook is too large: some formulas still show results from before your changes.",
  ],
});

const QUIET_MS = 400;
const MAX_FAILURES = 3;
const MAX_EDITS = 10_000;

export function scheduleFormulaSync(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): void {
  const lazy = lazyWorkbookRef.current;
  if (!lazy || lazy.formulaMode || lazy.closure.status !== "unavailable") return;
  const { structuralOps, cells } = lazy.editJournal;
  const ops = [...structuralOps.values()].flat();
  const isEdited = [...cells.values(), ...lazy.recalc.savedInputs.values()].some((edits) => edits.size > 0);
  // The host needs the places of edits in the file, which aren't known after rows or columns have moved.
  if (ops.length > 0 || lazy.recalc.failures >= MAX_FAILURES) {
    if (isEdited || ops.some(({ kind }) => kind === "remove-rows" || kind === "remove-cols")) warnOfOldResults(lazy);
    return;
  }
  if (!(isEdited || lacksResults(lazy)) || isWorkbookBusy({ gridRef: { current: runtime }, lazyWorkbookRef })) return;
  clearTimeout(lazy.recalc.timer);
  lazy.recalc.timer = setTimeout(() => {
    delete lazy.recalc.timer;
    const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet();
    if (!sheet) return;
    runSheetLoadTask(runtime, lazyWorkbookRef, sheet, (task) => synchronize(sheet, task)).catch((error: unknown) => {
      lazy.recalc.failures++;
      console.warn("[xlsx] formula synchronization failed", error);
    });
  }, QUIET_MS);
}

/**
 * Tells people once that results may be outdated. They can continue, since the next program that opens the file
 * recomputes it.
 */
function warnOfOldResults(lazy: LazyWorkbook): void {
  const hasFormulas = [...lazy.formulaText.values()].some((formulas) => formulas.size > 0);
  if (lazy.recalc.hasWarned || !hasFormulas) return;
  lazy.recalc.hasWarned = true;
  warn(t.oldResults());
}

async function synchronize(sheet: FWorksheet, task: LoadTask): Promise<void> {
  const { state: lazy, runtime } = task;
  const sheetId = sheet.getSheetId();
  const extent = sheetExtent(lazy, sheetId);
  // The range isn't limited to the file's cells, since formulas may have been typed beyond them.
  const range = clampWindow(visibleRange(sheet), sheet.getMaxRows(), sheet.getMaxColumns());
  const edits = [...unknownResults(lazy, sheetId, range), ...editsOf(lazy)];
  if (edits.length > MAX_EDITS) warnOfOldResults(lazy);
  if (!extent || edits.length === 0 || edits.length > MAX_EDITS) return;
  const { sessionId } = lazy.file;
  const { cells, hasOldResults } = await window.workbookHost.recalcWorkbook({
    sessionId,
    edits,
    reads: [{ sheetId: hostSheetId(lazy, sheetId), range }],
  });
  if (!task.isCurrent()) return;
  lazy.recalc.failures = 0;
  if (hasOldResults) warnOfOldResults(lazy);
  const overlay = getOrCreate(lazy.recalc.overlay, sheetId, () => new Map());
  const matrix: CellMatrix = {};
  const inGrid = sheet.getSheet().getCellMatrix();
  for (const cell of cells) {
    if (!cell.isFormula) continue;
    const { row, column } = cell;
    const before = inGrid.getValue(row, column);
    const value = resultOf(cell);
    const key = cellKey(row, column);
    // Results that equal those in the file aren't kept, so that a save doesn't write them.
    if (!before?.f && !overlay.has(key) && isSameValue(gridValue(value), before)) continue;
    overlay.set(key, { ...(before?.f && { formula: before.f }), value });
    const { v: _value, t: _type, ...rest } = before ?? {};
    const line = matrix[row] ?? {};
    matrix[row] = line;
    line[column] = { ...rest, ...gridValue(value) };
  }
  whileWritingFile(() => writeCells(runtime, sheet, range, matrix));
}

const isSameValue = (one: ICellData, other: Nullable<ICellData>) => (one.v ?? null) === (other?.v ?? null);

/** Whether the file has formulas without results, as some programs write them. */
function lacksResults({ cachedFormulaValues }: LazyWorkbook): boolean {
  for (const results of cachedFormulaValues.values())
    for (const result of results.values()) if (result === null) return true;
  return false;
}

/** The formulas without results. They are sent as edits, so that the host computes them. */
function unknownResults(lazy: LazyWorkbook, sheetId: string, range: CellArea): WorkbookRecalcRequest["edits"] {
  const results = lazy.cachedFormulaValues.get(sheetId);
  const formulas = lazy.formulaText.get(sheetId);
  const edited = lazy.editJournal.cells.get(sheetId);
  const edits: WorkbookRecalcRequest["edits"] = [];
  for (let row = range.startRow; row <= range.endRow; row++) {
    for (let column = range.startColumn; column <= range.endColumn; column++) {
      const key = cellKey(row, column);
      const formula = results?.get(key) === null && !edited?.get(key)?.hasValue && formulas?.get(key);
      if (formula) edits.push({ sheetId: hostSheetId(lazy, sheetId), row, column, input: formula });
    }
  }
  return edits;
}

function resultOf({ number, formatted }: WorkbookRecalcResult["cells"][number]): CellScalar {
  if (number !== undefined) return number;
  return formatted === "TRUE" || formatted === "FALSE" ? formatted === "TRUE" : formatted;
}

function editsOf(lazy: LazyWorkbook): WorkbookRecalcRequest["edits"] {
  const inputs = new Map([...lazy.recalc.savedInputs].map(([sheetId, saved]) => [sheetId, new Map(saved)]));
  for (const [sheetId, edits] of lazy.editJournal.cells)
    for (const [key, { hasValue, value, formula }] of edits)
      if (hasValue) getOrCreate(inputs, sheetId, () => new Map()).set(key, formula ?? inputOf(value));
  return [...inputs].flatMap(([sheetId, ofSheet]) =>
    [...ofSheet].map(([key, input]) => {
      const { row, column } = placeOfKey(key);
      return { sheetId: hostSheetId(lazy, sheetId), row, column, input };
    }),
  );
}

/** Remembers the inputs of a save after it was written. `journal` is the one from which it was made. */
export function rememberSavedInputs(lazy: LazyWorkbook, { cells, structuralOps, sheets }: EditJournal): void {
  if (lazy.formulaMode) return;
  const { savedInputs } = lazy.recalc;
  for (const [sheetId, ops] of structuralOps) {
    const before = savedInputs.get(sheetId);
    if (before) savedInputs.set(sheetId, shiftCellMap(before, ops));
  }
  for (const [sheetId, edits] of cells)
    for (const [key, { hasValue, value, formula }] of edits)
      if (hasValue) getOrCreate(savedInputs, sheetId, () => new Map()).set(key, formula ?? inputOf(value));
  for (const sheetId of sheets.removed.keys()) savedInputs.delete(sheetId);
}

function inputOf(value: CellScalar): string {
  if (typeof value === "boolean") return value ? "TRUE" : "FALSE";
  return String(value ?? "");
}
