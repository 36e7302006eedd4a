/** Computes formulas of a workbook in their order. Nothing here needs Node.js, so that pages can compute, too. */
import { ErrorType } from "@univerjs/engine-formula";
import { groupBy } from "../../../shared/index.ts";
import { areaContains, CellsByColumn, type WorkbookRecalcRequest } from "../../../shared/workbook/index.ts";
import { formulasInOrder, type SheetArea } from "../../formulas/index.ts";
import { type CalculatedWorkbook, type FormulaCell, LoadedCells } from "./cells.ts";
import { Evaluator } from "./evaluation.ts";
import type { Overlay } from "./overlay.ts";
import { findsCellsItself, References, refersIndirectly } from "./references.ts";

export interface Calculator {
  readonly workbook: CalculatedWorkbook;
  readonly cells: LoadedCells;
  readonly references: References;
  readonly evaluator: Evaluator;
}

export function calculatorOf(workbook: CalculatedWorkbook): Calculator {
  const cells = new LoadedCells(workbook);
  return {
    workbook,
    cells,
    references: new References(workbook.file),
    evaluator: new Evaluator(cells, workbook.file),
  };
}

export interface Unfinished {
  /**
   * The cells that can't be computed on their own, and whose stored results are outdated because a cell that they refer
   * to has changed.
   */
  readonly outdated: readonly FormulaCell[];
  readonly isCutShort: boolean;
}

/** The time after which other work of the thread can be done. */
const TURN_MS = 30;
const VOLATILE = /\b(NOW|TODAY|RAND|RANDBETWEEN|RANDARRAY)\(/i;

/**
 * Computes the formulas in the areas of `reads` and those that they depend on, and puts their results into the overlay.
 * It yields now and then, so that the caller can let other work be done.
 */
export function* calculate(
  { workbook, references, evaluator }: Calculator,
  overlay: Overlay,
  { edits, reads }: Omit<WorkbookRecalcRequest, "sessionId">,
  maxMs: number,
): Generator<void, Unfinished> {
  const outdated: FormulaCell[] = [];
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
      (edits.length > 0 && refersIndirectly(cell.formula)),
    areasFoundBy: (cell, index) => {
      const { formula } = references.meaningOf(cell);
      return formula !== undefined && findsCellsItself(formula)
        ? evaluator.areasFoundBy(cell, formula, index)
        : undefined;
    },
  });
  const endsAt = performance.now() + maxMs;
  let turnEndsAt = performance.now() + TURN_MS;
  function* endTurn(): Generator<void, boolean> {
    yield;
    turnEndsAt = performance.now() + TURN_MS;
    return performance.now() > endsAt;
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
        else
          overlay.set(cell, evaluator.evaluate(cell, references.meaningOf(cell).copied ?? { formula }), cell.formula);
        if (isCircle) evaluator.forgetAreas();
        if (performance.now() > turnEndsAt && (yield* endTurn())) return { outdated, isCutShort: true };
      }
    if (performance.now() > turnEndsAt && (yield* endTurn())) return { outdated, isCutShort: true };
  }
  return { outdated, isCutShort: false };
}
