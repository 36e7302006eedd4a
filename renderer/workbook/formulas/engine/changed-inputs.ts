/**
 * Tells whether the result that a file stores for a formula is still valid, or one of the formula's inputs has changed.
 */
import type { Workbook } from "@univerjs/core";
import type { FormulaDataModel } from "@univerjs/engine-formula";
import { type CellArea, type CellPosition, CellsByColumn, cellCountOf } from "../../../../shared/workbook/index.ts";
import { BROKEN_REFERENCE, readFormulaReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import { cellKey, type EditJournal, type SheetId } from "../../journal/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";

interface SheetCell extends CellPosition {
  readonly sheetId: SheetId;
}

interface SheetArea {
  readonly sheetId: SheetId;
  readonly area: CellArea;
}

const cellName = ({ sheetId, row, column }: SheetCell) => `${sheetId}!${cellKey(row, column)}`;

/**
 * A formula that depends on more formulas than this counts as changed, without a search. It then shows an error, which
 * people notice; they would not notice an outdated total.
 */
const MAX_FORMULAS = 100_000;
/** Functions whose inputs are known only when they are computed. */
const HAS_DYNAMIC_INPUTS = /\b(INDIRECT|OFFSET)\(/i;
const OF_OTHER_WORKBOOK = /^\[\d+\]/;
/**
 * Changes after which an area may have lost some of its cells. Insertions are no such change: all old cells remain in
 * it.
 */
const REARRANGES = /^(remove|move)-/;

/** Finds changed inputs of formulas. It remembers its answers, so each calculation needs a new one. */
export class ChangedInputs {
  readonly #edited = new Map<SheetId, CellsByColumn>();
  readonly #withFormula = new Map<SheetId, CellsByColumn>();
  /** The formulas known to have no changed input. */
  readonly #unchanged = new Set<string>();
  readonly #changed = new Set<string>();
  readonly #isAnyChanged: boolean;

  constructor(
    private readonly workbook: Workbook,
    private readonly journal: EditJournal,
    private readonly formulas: FormulaDataModel,
  ) {
    for (const [sheetId, cells] of journal.cells) {
      const written = [...cells.values()].filter(({ hasValue }) => hasValue);
      if (written.length > 0) this.#edited.set(sheetId, new CellsByColumn(written));
    }
    this.#isAnyChanged =
      this.#edited.size > 0 ||
      journal.definedNames.dirty ||
      journal.sheets.removed.size > 0 ||
      journal.sheets.renamed.size > 0 ||
      workbook.getSheets().some((sheet) => this.#isRearranged(sheet.getSheetId()));
  }

  /** Whether any input of the formula in that cell has changed, directly or through the formulas that it reads. */
  hasAny(sheetId: SheetId, row: number, column: number): boolean {
    if (!this.#isAnyChanged) return false;
    const asked = cellName({ sheetId, row, column });
    if (this.#changed.has(asked)) return true;
    if (this.#unchanged.has(asked)) return false;
    /** The formulas found so far, each with the one that reads it. */
    const found = new Map<string, string | undefined>([[asked, undefined]]);
    const open: SheetCell[] = [{ sheetId, row, column }];
    for (let cell = open.pop(); cell; cell = open.pop()) {
      const reader = cellName(cell);
      const next = found.size > MAX_FORMULAS ? undefined : this.#formulasReadBy(cell);
      if (!next || next.some((one) => this.#changed.has(cellName(one)))) {
        // All formulas on the way here are outdated, too. They are noted, since a running total is a chain of
        // thousands.
        for (let name: string | undefined = reader; name; name = found.get(name)) this.#changed.add(name);
        return true;
      }
      for (const one of next) {
        const name = cellName(one);
        if (found.has(name) || this.#unchanged.has(name)) continue;
        found.set(name, reader);
        open.push(one);
      }
    }
    for (const name of found.keys()) this.#unchanged.add(name);
    return false;
  }

  /** The formulas that a formula reads. Undefined if it reads a changed cell itself, or if its inputs are unknown. */
  #formulasReadBy(cell: SheetCell): SheetCell[] | undefined {
    const areas = this.#areasReadBy(cell);
    const isChanged = ({ sheetId, area }: SheetArea) =>
      (this.#isRearranged(sheetId) && cellCountOf(area) > 1) || this.#edited.get(sheetId)?.hasAny(area) === true;
    if (!areas || areas.some(isChanged)) return undefined;
    return areas.flatMap(({ sheetId, area }) =>
      [...this.#formulasOn(sheetId).within(area)].map((position) => ({ sheetId, ...position })),
    );
  }

  #isRearranged(sheetId: SheetId): boolean {
    return this.journal.structuralOps.get(sheetId)?.some(({ kind }) => REARRANGES.test(kind)) ?? false;
  }

  #formulasOn(sheetId: SheetId): CellsByColumn {
    const known = this.#withFormula.get(sheetId);
    if (known) return known;
    const rows = this.formulas.getSheetFormulaData(this.workbook.getUnitId(), sheetId) ?? {};
    const cells = Object.entries(rows).flatMap(([row, columns]) =>
      Object.entries(columns ?? {}).flatMap(([column, cell]) =>
        cell ? { row: Number(row), column: Number(column) } : [],
      ),
    );
    const found = new CellsByColumn(cells);
    this.#withFormula.set(sheetId, found);
    return found;
  }

  /** The areas that a formula reads. Undefined if its text doesn't show them all. */
  #areasReadBy({ sheetId, row, column }: SheetCell): readonly SheetArea[] | undefined {
    const unitId = this.workbook.getUnitId();
    const formula = this.formulas.getFormulaStringByCell(row, column, sheetId, unitId) ?? "";
    if (HAS_DYNAMIC_INPUTS.test(formula) || formula.includes(BROKEN_REFERENCE) || formulaUsesName(formula))
      return undefined;
    const areas: SheetArea[] = [];
    for (const { qualifier, area } of readFormulaReferences(formula)) {
      if (qualifier && OF_OTHER_WORKBOOK.test(qualifier)) continue;
      const on = qualifier ? this.workbook.getSheetBySheetName(qualifier)?.getSheetId() : sheetId;
      if (!on) return undefined;
      areas.push({ sheetId: on, area });
    }
    return areas;
  }
}
