/**
 * Waits for the results of formulas before commands that depend on them. A list would otherwise be sorted by old
 * values.
 */
import { ObjectMatrix, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { deferred } from "../../../../shared/index.ts";
import { areaContains, areasTouch, type CellArea, type CellScalar } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, historyOf } from "../../grid/index.ts";
import { settleLastEntry, readingTexts as t } from "../../reading/index.ts";
import { asPendingChange, type LazyWorkbook, type MessageSink } from "../../view/index.ts";
import { changesToCompute } from "../engine/calculation-slices.ts";
import { cellsWithFormulas } from "../engine/formula-cells.ts";
import { isErrorText } from "../error-texts.ts";

/**
 * Whether a result of the file can be used without computing it. Errors can't: the program that wrote them may lack a
 * function, or parse dates in texts differently.
 */
export const isKnownResult = ({ file }: LazyWorkbook, result: CellScalar | undefined): boolean =>
  !file.calculateOnLoad && (result ?? null) !== null && !isErrorText(result);

/** Whether a sheet has formulas without results. These are computed when the whole file is loaded. */
function lacksResults(lazy: LazyWorkbook | undefined, sheetId: string): boolean {
  if (!lazy?.formulaMode || lazy.disposed || lazy.lease.loads === 0) return false;
  const results = lazy.cachedFormulaValues.get(sheetId);
  const formulas = [...(lazy.formulaText.get(sheetId)?.keys() ?? [])];
  return formulas.some((key) => !isKnownResult(lazy, results?.get(key)));
}

/** Whether some results of a sheet are outdated or missing. */
export const areResultsPending = (runtime: GridRuntime, lazy: LazyWorkbook | undefined, sheetId: string) =>
  changesToCompute(runtime).length > 0 || lacksResults(lazy, sheetId);

/** Whether the area has formulas, or results that were spilled from elsewhere. */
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
  if (!areResultsPending(runtime, lazy, sheetId)) return;
  let isAnnounced = false;
  // Without a workbook, this doesn't wait for other sheets to be loaded.
  await settleLastEntry(runtime, lacksResults(lazy, sheetId) ? lazy : undefined, () => {
    if (!isAnnounced) setMessage(t.resultsComing());
    isAnnounced = true;
  });
  if (isAnnounced) setMessage("");
}

interface Waiting {
  /** The last undo step at the time of the request. */
  readonly after: unknown;
  cancel(): void;
}

const waiting: Waiting[] = [];

const lastStep = (runtime: GridRuntime) => historyOf(runtime).topOf(runtime.api.getActiveWorkbook()?.getId() ?? "");

/**
 * Waits for results before a command that changes cells. Returns false if people have undone the command while it
 * waited.
 */
export async function resultsForChange(
  runtime: GridRuntime,
  lazy: LazyWorkbook | undefined,
  sheetId: string,
  setMessage: MessageSink,
): Promise<boolean> {
  if (!areResultsPending(runtime, lazy, sheetId)) return true;
  const calledOff = deferred<false>();
  let isWanted = true;
  const one: Waiting = {
    after: lastStep(runtime),
    cancel() {
      setMessage("");
      isWanted = false;
      calledOff.resolve(false);
    },
  };
  waiting.push(one);
  const tell: MessageSink = (message) => isWanted && setMessage(message);
  try {
    const areThere = untilResultsAreThere(runtime, lazy, sheetId, tell).then(() => true);
    return await asPendingChange(Promise.race([calledOff.promise, areThere]));
  } finally {
    waiting.splice(waiting.indexOf(one), 1);
  }
}

/** Cancels the last waiting command, which is what an undo means then. Returns false if it has already run. */
export function cancelWaiting(runtime: GridRuntime): boolean {
  const last = waiting.at(-1);
  if (!last || last.after !== lastStep(runtime)) return false;
  last.cancel();
  return true;
}
