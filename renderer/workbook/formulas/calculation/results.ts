/** For what goes by the values of cells: a list would be sorted by what it held before, or not at all. */
import { ObjectMatrix, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { deferred } from "../../../../shared/index.ts";
import { areaContains, areasTouch, type CellArea } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, historyOf } from "../../grid/index.ts";
import { settleLastEntry, readingTexts as t } from "../../reading/index.ts";
import type { LazyWorkbook, MessageSink } from "../../view/index.ts";
import { changesToCompute } from "../engine/calculation-slices.ts";
import { cellsWithFormulas } from "../engine/formula-cells.ts";

/** Formulas that came without results are computed when all of the file is in the grid. */
function lacksResults(lazy: LazyWorkbook | undefined, sheetId: string): boolean {
  if (!lazy?.formulaMode || lazy.disposed || lazy.lease.loads === 0) return false;
  const results = lazy.cachedFormulaValues.get(sheetId);
  const formulas = [...(lazy.formulaText.get(sheetId)?.keys() ?? [])];
  return formulas.some((key) => lazy.file.calculateOnLoad || (results?.get(key) ?? null) === null);
}

/** Whether a sheet shows results that are about to change, or none yet. */
export const areResultsComing = (runtime: GridRuntime, lazy: LazyWorkbook | undefined, sheetId: string) =>
  changesToCompute(runtime).length > 0 || lacksResults(lazy, sheetId);

/** Whether formulas stand in the area, or fill cells of it from elsewhere. */
export function holdsResults(runtime: GridRuntime, sheet: Worksheet, area: CellArea): boolean {
  const arrays = runtime.univer.__getInjector().get(FormulaDataModel).getArrayFormulaRange();
  let isFound = false;
  new ObjectMatrix(arrays[sheet.getUnitId()]?.[sheet.getSheetId()] ?? {}).forValue((_row, _column, one) => {
    isFound ||= Boolean(one && areasTouch(one, area));
  });
  cellsWithFormulas(runtime, sheet).forValue((row, column) => {
    isFound ||= areaContains(area, row, column);
    return !isFound;
  });
  return isFound;
}

export async function untilResultsAreThere(
  runtime: GridRuntime,
  lazy: LazyWorkbook | undefined,
  sheetId: string,
  setMessage: MessageSink,
): Promise<void> {
  if (!areResultsComing(runtime, lazy, sheetId)) return;
  let isTold = false;
  // Without the workbook, it doesn't wait for other sheets to come in.
  await settleLastEntry(runtime, lacksResults(lazy, sheetId) ? lazy : undefined, () => {
    if (!isTold) setMessage(t.resultsComing());
    isTold = true;
  });
  if (isTold) setMessage("");
}

interface Waiting {
  /** The last step when it was asked for. */
  readonly after: unknown;
  callOff(): void;
}

const waiting: Waiting[] = [];

const lastStep = (runtime: GridRuntime) => historyOf(runtime).topOf(runtime.api.getActiveWorkbook()?.getId() ?? "");

/** The same for what changes cells then. False where people have taken it back by that time. */
export async function resultsForChange(
  runtime: GridRuntime,
  lazy: LazyWorkbook | undefined,
  sheetId: string,
  setMessage: MessageSink,
): Promise<boolean> {
  if (!areResultsComing(runtime, lazy, sheetId)) return true;
  const calledOff = deferred<false>();
  let isWanted = true;
  const one: Waiting = {
    after: lastStep(runtime),
    callOff() {
      setMessage("");
      isWanted = false;
      calledOff.resolve(false);
    },
  };
  waiting.push(one);
  const tell: MessageSink = (message) => isWanted && setMessage(message);
  try {
    return await Promise.race([calledOff.promise, untilResultsAreThere(runtime, lazy, sheetId, tell).then(() => true)]);
  } finally {
    waiting.splice(waiting.indexOf(one), 1);
  }
}

/** For an undo, which means what was asked for last. False where that has been done already. */
export function callOffWaiting(runtime: GridRuntime): boolean {
  const last = waiting.at(-1);
  if (!last || last.after !== lastStep(runtime)) return false;
  last.callOff();
  return true;
}
