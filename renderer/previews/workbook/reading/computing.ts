/** Computes formulas with the editor's engine. Programs that create workbooks often leave out the results. */
import type { CellArea, CellScalar } from "../../../../shared/workbook/index.ts";
import { readFormulaReferences, type SheetArea } from "../../../../xlsx-runtime/formulas/index.ts";
import {
  type Calculator,
  calculate,
  calculatorOf,
  type FormulaCell,
  Overlay,
} from "../../../../xlsx-runtime/sidecar/portable.ts";
import type { BookCells } from "./book-cells.ts";

const TIME_LIMIT_MS = 5000;
const RULES_LIMIT_MS = 2000;
const ONE_CELL = /^=(?:(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\w.]*)!)?\$?[A-Z]{1,3}\$?\d+$/iu;

export interface SheetRange {
  readonly sheetId: string;
  readonly range: CellArea;
}

export class Computing {
  readonly #calculator: Calculator;
  #rulesEndAt: number | undefined;

  /**
   * Computes the formulas in some ranges and those that they depend on, and stores the results in the cells. It stops
   * after a few seconds.
   */
  constructor(
    private readonly cells: BookCells,
    ranges: readonly SheetRange[],
  ) {
    this.#calculator = calculatorOf(cells);
    const results = new Overlay(this.#calculator.cells);
    const work = calculate(this.#calculator, results, { edits: [], reads: [...ranges] }, TIME_LIMIT_MS);
    while (!work.next().done);
    for (const { formula, value, ...place } of results.values())
      cells.store(place, formula === undefined ? value : this.#shown({ ...place, formula }, value));
  }

  /** The result as the preview shows it. If it is null, the formula itself is shown. */
  #shown(cell: FormulaCell, value: CellScalar): CellScalar {
    if (value === "#NAME?" || value === "#CYCLE!") return null;
    if (value === "#REF!") {
      const isLost = ({ qualifier }: { readonly qualifier: string | undefined }) =>
        qualifier !== undefined && !this.cells.sheet(qualifier);
      return readFormulaReferences(cell.formula).some(isLost) ? null : value;
    }
    if (value !== 0 || !ONE_CELL.test(cell.formula)) return value;
    // A reference to an empty cell is shown as an empty cell, although other formulas read it as 0.
    const { cells, references } = this.#calculator;
    const isEmpty = ({ sheetId, area }: SheetArea) =>
      !cells.sheet(sheetId).cells.getValue(area.startRow, area.startColumn);
    return references.meaningOf(cell).areas.every(isEmpty) ? "" : value;
  }

  /** Whether the time for the formulas of rules is over. */
  get isOver(): boolean {
    return this.#rulesEndAt !== undefined && performance.now() > this.#rulesEndAt;
  }

  /** The value of a rule's formula for a cell. `rule` is the same for all cells of the rule. */
  valueOf(rule: string, cell: FormulaCell): CellScalar {
    this.#rulesEndAt ??= performance.now() + RULES_LIMIT_MS;
    const { cells, references, evaluator } = this.#calculator;
    const { formula, areas, copied } = references.meaningOf(cell, rule);
    if (formula === undefined) return null;
    for (const { sheetId, area } of areas) cells.read(sheetId, area);
    return evaluator.evaluate(cell, copied ?? { formula });
  }
}
