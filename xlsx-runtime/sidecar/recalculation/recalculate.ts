/** Computes the values of cells after others were changed. The workbook itself isn't changed. */
import { AsyncMutex, CodedError } from "../../../shared/index.ts";
import type { WorkbookRecalcRequest, WorkbookRecalcResult } from "../../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../../file/index.ts";
import { type Calculator, calculate, calculatorOf, type Unfinished } from "./calculation.ts";
import { Overlay } from "./overlay.ts";

type Request = Omit<WorkbookRecalcRequest, "sessionId">;

const MAX_MS = 20_000;

const turn = new AsyncMutex();
/** The cells of the last workbook that was calculated. Only one workbook is kept, because of its memory. */
let latest: Calculator | undefined;

function calculatorFor(workbook: OpenedWorkbook): Calculator {
  if (latest?.workbook === workbook) return latest;
  forgetCalculation();
  latest = calculatorOf(workbook);
  return latest;
}

/** Frees the cells of a workbook that was closed. Without an argument, those of any workbook are freed. */
export function forgetCalculation(workbook = latest?.workbook): void {
  if (!latest || latest.workbook !== workbook) return;
  latest.evaluator.dispose();
  latest = undefined;
}

export function recalculate(workbook: OpenedWorkbook, { edits, reads }: Request): Promise<WorkbookRecalcResult> {
  return turn.run(() =>
    calculateInTurns(calculatorFor(workbook), { edits, reads }, (overlay, { outdated, isCutShort }) => {
      if (isCutShort) throw new CodedError("XLSX_RECALC_TOO_LONG", "The workbook takes too long to calculate.");
      const cells = reads.flatMap(({ sheetId, range }) => overlay.show(sheetId, range, workbook.file));
      return { cells, ...(edits.length > 0 && outdated.length > 0 && { hasOldResults: true }) };
    }),
  );
}

interface Renewed extends Unfinished {
  /** The cells with new results: those that had none, and those that depend on the date. */
  readonly cells: WorkbookRecalcResult["cells"];
}

/** The present values of cells for which the file has no result, or an outdated one that depends on the date. */
export function renew(workbook: OpenedWorkbook, reads: Request["reads"], maxMs = MAX_MS): Promise<Renewed> {
  const readResults = (overlay: Overlay, unfinished: Unfinished) => ({
    ...unfinished,
    cells: overlay.showSet(workbook.file),
  });
  return turn.run(() => calculateInTurns(calculatorFor(workbook), { edits: [], reads }, readResults, maxMs));
}

async function calculateInTurns<Result>(
  calculator: Calculator,
  request: Request,
  resultOf: (overlay: Overlay, unfinished: Unfinished) => Result,
  maxMs = MAX_MS,
): Promise<Result> {
  const overlay = new Overlay(calculator.cells);
  try {
    const work = calculate(calculator, overlay, request, maxMs);
    let step = work.next();
    // Meanwhile, the sidecar answers other requests.
    for (; !step.done; step = work.next()) await new Promise((resolve) => setImmediate(resolve));
    return resultOf(overlay, step.value);
  } finally {
    overlay.remove();
  }
}
