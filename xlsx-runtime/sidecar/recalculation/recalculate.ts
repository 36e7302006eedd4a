/** Computes the values of cells after others were changed. The workbook itself isn't changed. */
import { ErrorType } from "@univerjs/engine-formula";
import { AsyncMutex, CodedError, groupBy } from "../../../shared/index.ts";
import {
  areaContains,
  CellsByColumn,
  type WorkbookRecalcRequest,
  type WorkbookRecalcResult,
} from "../../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../../file/index.ts";
import { formulasInOrder, type SheetArea } from "../../formulas/index.ts";
import { type FormulaCell, LoadedCells } from "./cells.ts";
import { Evaluator } from "./evaluation.ts";
import { Overlay } from "./overlay.ts";
import { findsCellsItself, hidesItsCells, References } from "./references.ts";

type Request = Omit<WorkbookRecalcRequest, "sessionId">;

interface Calculator {
  readonly workbook: OpenedWorkbook;
  readonly cells: LoadedCells;
  readonly references: References;
  readonly evaluator: Evaluator;
}

/** The time after which other requests to the sidecar are processed. */
const TURN_MS = 30;
const MAX_MS = 20_000;

const VOLATILE = /\b(NOW|TODAY|RAND|RANDBETWEEN|RANDARRAY)\(/i;
const turn = new AsyncMutex();
/** The cells of the last workbook that was calculated. Only one workbook is kept, because of its memory. */
let latest: Calculator | undefined;

function calculatorFor(workbook: OpenedWorkbook): Calculator {
  if (latest?.workbook === workbook) return latest;
  forgetCalculation();
  const cells = new LoadedCells(workbook);
  latest = {
    workbook,
    cells,
    references: new References(workbook.file),
    evaluator: new Evaluator(cells, workbook.file),
  };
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
    calculate(calculatorFor(workbook), { edits, reads }, (overlay, { outdated, isCutShort }) => {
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
  return turn.run(() => calculate(calculatorFor(workbook), { edits: [], reads }, readResults, maxMs));
}

interface Unfinished {
  /**
   * The cells that can't be computed on their own, and whose stored results are outdated because a cell that they refer
   * to has changed.
   */
  readonly outdated: readonly FormulaCell[];
  readonly isCutShort: boolean;
}

async function calculate<Result>(
  calculator: Calculator,
  { edits, reads }: Request,
  resultOf: (overlay: Overlay, unfinished: Unfinished) => Result,
  maxMs = MAX_MS,
): Promise<Result> {
  const { workbook, cells, references, evaluator } = calculator;
  const overlay = new Overlay(cells);
  const outdated: FormulaCell[] = [];
  try {
    for (const edit of edits) overlay.type(edit);
    evaluator.begin();
    const changed = new Map(
      [...groupBy(edits, ({ sheetId }) => sheetId)].map(([sheetId, cells]) => [sheetId, new CellsByColumn(cells)]),
    );
    const shown = reads.map(({ sheetId, range }): SheetArea => ({ sheetId, area: range }));
    const formulas = formulasInOrder(shown, {
      formulasIn: ({ sheetId, area }) => overlay.formulasIn(sheetId, area),
      areasOf: (cell) => references.meaningOf(cell).areas,
      hasChanged: ({ sheetId, area }) => changed.get(sheetId)?.hasAny(area) === true,
      isNew: (cell) =>
        cell.isOpen === true ||
        VOLATILE.test(references.meaningOf(cell).formula ?? cell.formula) ||
        // These formulas may refer to any of the changed cells.
        (edits.length > 0 && hidesItsCells(cell.formula)),
      areasFoundBy: (cell, index) => {
        const { formula } = references.meaningOf(cell);
        return formula !== undefined && findsCellsItself(formula)
          ? evaluator.areasFoundBy(cell, formula, index)
          : undefined;
      },
    });
    const startedAt = performance.now();
    let turnEndsAt = startedAt + TURN_MS;
    async function hasTimeLeft(): Promise<boolean> {
      if (performance.now() <= turnEndsAt) return true;
      await new Promise((resolve) => setImmediate(resolve));
      turnEndsAt = performance.now() + TURN_MS;
      return performance.now() <= startedAt + maxMs;
    }
    /** The cells without a stored or a computed result. Cells that refer to them have no result, either. */
    const unknown: FormulaCell[] = [];
    const readsUnknown = (cell: FormulaCell) =>
      unknown.length > 0 &&
      references
        .meaningOf(cell)
        .areas?.some(({ sheetId, area }) =>
          unknown.some((other) => other.sheetId === sheetId && areaContains(area, other.row, other.column)),
        );
    for (const { cells, isTouched, isCircle } of formulas) {
      const isComputed = isTouched && !(isCircle && workbook.file.iteration);
      const meant = cells.flatMap((cell) => {
        const formula = isComputed && !readsUnknown(cell) ? references.meaningOf(cell).formula : undefined;
        if (formula === undefined && isTouched) (cell.isOpen ? unknown : outdated).push(cell);
        return formula === undefined ? [] : { cell, formula };
      });
      // Otherwise circular formulas would continue from their last results.
      if (isCircle) for (const { cell } of meant) overlay.set(cell, ErrorType.CYCLE, cell.formula);
      // A reference may only seem circular, because it is in a branch that isn't used. The results are then correct in
      // one of the two orders.
      for (const round of cells.length > 1 ? [meant, meant.toReversed(), meant] : [meant])
        for (const { cell, formula } of round) {
          if (cell.filled) overlay.fill(cell, cell.filled, evaluator.evaluateArray(cell, formula));
          // The results of the entered formula would spill from this cell.
          else if (overlay.isTyped(cell)) overlay.set(cell, evaluator.evaluateArray(cell, formula)(0, 0), cell.formula);
          else overlay.set(cell, evaluator.evaluate(cell, formula), cell.formula);
          if (isCircle) evaluator.forgetAreas();
          if (!(await hasTimeLeft())) return resultOf(overlay, { outdated, isCutShort: true });
        }
      if (!(await hasTimeLeft())) return resultOf(overlay, { outdated, isCutShort: true });
    }
    return resultOf(overlay, { outdated, isCutShort: false });
  } finally {
    overlay.remove();
  }
}
