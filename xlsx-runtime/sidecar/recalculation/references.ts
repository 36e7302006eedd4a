/** Replaces names in formulas by their areas, and finds the cells that formulas refer to. */
import type { CellArea, WorkbookFile } from "../../../shared/workbook/index.ts";
import { formulaTables } from "../../file/portable.ts";
import {
  copiesBelow,
  encloseCells,
  type FormulaTable,
  isWhatIfFormula,
  readFormulaReferences,
  resolveTableReferences,
  type SheetArea,
  type SheetOwnName,
  spellOutNames,
  spellOutSpans,
  spellOutSumRanges,
  takeOwnCells,
} from "../../formulas/index.ts";
import type { FormulaCell } from "./cells.ts";

export interface Meaning {
  /**
   * The formula with all names replaced by their areas. Undefined if it can't be computed on its own, in which case the
   * stored result is kept.
   */
  readonly formula?: string;
  readonly areas: readonly SheetArea[];
  /** The formula above of which this one is a copy. */
  readonly copied?: CopiedFormula;
}

/**
 * A formula as seen from a cell that lies so many rows below and columns to the right. The engine parses it only once
 * for all its copies.
 */
export interface CopiedFormula {
  readonly formula: string;
  readonly rows?: number;
  readonly columns?: number;
}

/** The cell of the formula, which relative names depend on. */
type Place = Pick<FormulaCell, "sheetId" | "row" | "column">;

/** The functions whose references are only known when they are computed. */
const FINDING = /\b(INDIRECT|OFFSET)\(/i;
/** The ends of ranges that functions return, as in A1:INDEX(A1:A9,B1). */
const COMPUTED_END = /:\s*[A-Z][\w.]*\(|\)\s*:/i;

export const findsCellsItself = (formula: string) => FINDING.test(formula) || COMPUTED_END.test(formula);

/** These functions can't be computed on their own if an argument depends on the rest of the formula. */
export const refersIndirectly = (formula: string) => FINDING.test(formula) && /\b(LET|LAMBDA)\(/i.test(formula);

/**
 * A formula that only has direct references. Its copies in the rows below have the same form, which is frequent in long
 * lists.
 */
interface Run {
  readonly row: number;
  readonly formula: string;
  readonly areas: readonly SheetArea[];
  readonly copy: (rows: number) => string;
  /** The number of rows by which each end of an area moves from one copy to the next. */
  steps?: readonly { readonly start: number; readonly end: number }[];
  /**
   * Whether the engine can compute the copies from the parsed formula. It can't if their areas have another size, or if
   * functions find their cells themselves.
   */
  isShared?: boolean;
}

/**
 * `start` and `end` are the numbers of rows by which the ends have moved. A relative end can move beyond a fixed one.
 */
function movedArea({ startRow, endRow, startColumn, endColumn }: CellArea, start: number, end: number): CellArea {
  const [first, last] = [startRow + start, endRow + end];
  return first <= last
    ? { startRow: first, endRow: last, startColumn, endColumn }
    : { startRow: last, endRow: first, startColumn, endColumn };
}

export class References {
  readonly #tables: readonly FormulaTable[];
  readonly #ownNames: readonly SheetOwnName[];
  readonly #names = new Map<string, string>();
  /** The indexes of the sheets by their names in lower case. */
  readonly #sheetAt = new Map<string, number>();
  readonly #nameOfSheet = new Map<string, string>();
  /** The last formula in each column that was parsed. */
  readonly #runs = new Map<string, Run>();

  constructor(private readonly file: Pick<WorkbookFile, "sheets" | "definedNames">) {
    this.#tables = formulaTables(file.sheets);
    for (const [at, { id, name }] of file.sheets.entries()) {
      this.#sheetAt.set(name.toLowerCase(), at);
      this.#nameOfSheet.set(id, name);
    }
    this.#ownNames = file.definedNames.flatMap(({ name, formula, sheetIndex = -1 }) => {
      const sheetName = file.sheets[sheetIndex]?.name;
      return sheetName === undefined ? [] : { sheetName, name, formula };
    });
    for (const { name, formula, sheetIndex } of file.definedNames)
      if (sheetIndex === undefined) this.#names.set(name.toLowerCase(), formula);
  }

  /** `rule` is given if the formula isn't the content of the cell, but belongs to a rule for several cells. */
  meaningOf(cell: FormulaCell, rule = ""): Meaning {
    cell.meaning ??= this.#read(cell, rule);
    return cell.meaning;
  }

  #read(cell: FormulaCell, rule: string): Meaning {
    const column = `${cell.sheetId} ${cell.column} ${rule}`;
    const above = this.#runs.get(column);
    if (above && above.row < cell.row && above.copy(cell.row - above.row) === cell.formula)
      return this.#copied(above, cell);
    const formula = this.#spellOut(cell.formula, cell);
    const areas = this.#areasOf(formula, cell);
    if (isWhatIfFormula(formula) || refersIndirectly(formula)) return { areas };
    if (formula === cell.formula) this.#runs.set(column, { row: cell.row, formula, areas, copy: copiesBelow(formula) });
    return { formula, areas };
  }

  #copied(run: Run, cell: FormulaCell): Meaning {
    run.steps ??= this.#areasOf(run.copy(1), cell).map(({ area }, at) => ({
      start: area.startRow - (run.areas[at]?.area.startRow ?? 0),
      end: area.endRow - (run.areas[at]?.area.endRow ?? 0),
    }));
    run.isShared ??= !findsCellsItself(run.formula) && run.steps.every(({ start, end }) => start === end);
    const { steps, isShared, formula } = run;
    const rows = cell.row - run.row;
    const areas = run.areas.map((one, at) => {
      const { start = 0, end = 0 } = steps[at] ?? {};
      return start === 0 && end === 0
        ? one
        : { sheetId: one.sheetId, area: movedArea(one.area, start * rows, end * rows) };
    });
    return { formula: cell.formula, areas, ...(isShared && { copied: { formula, rows } }) };
  }

  #spellOut(formula: string, { sheetId, row, column }: Place): string {
    const place = { row, column };
    const sheetName = this.#nameOfSheet.get(sheetId) ?? "";
    const named = spellOutNames(formula, sheetName, this.#ownNames, this.#names, place);
    const spanned = spellOutSpans(named, [...this.#nameOfSheet.values()]);
    const enclosed = encloseCells(resolveTableReferences(spanned, this.#tables, { row }));
    return spellOutSumRanges(takeOwnCells(enclosed, place));
  }

  /** A span of sheets includes all sheets between its ends. */
  #areasOf(formula: string, { sheetId }: Place): SheetArea[] {
    return readFormulaReferences(formula).flatMap(({ qualifier, area }) => {
      if (qualifier === undefined) return [{ sheetId, area }];
      const find = (name: string) => this.#sheetAt.get(name.toLowerCase()) ?? -1;
      const ends = find(qualifier) >= 0 ? [find(qualifier)] : qualifier.split(":").map(find);
      if (ends.includes(-1)) return [];
      return this.file.sheets.slice(Math.min(...ends), Math.max(...ends) + 1).map(({ id }) => ({ sheetId: id, area }));
    });
  }
}
