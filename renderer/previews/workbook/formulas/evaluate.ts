/**
 * Computes formulas without a stored result. Programs that create workbooks often leave the results to other programs.
 */
import FormulaParser, {
  type CellContent,
  type CellReference,
  type Operand,
  type RangeReference,
} from "fast-formula-parser";
import { LruCache } from "../../../../shared/index.ts";
import { type CellScalar, cellKey, MAX_CELL_TEXT, type WorkbookCellRecord } from "../../../../shared/workbook/index.ts";
import type { ReadableSheet } from "../../../../xlsx-runtime/file/portable.ts";
import { resolveTableReferences, takeOwnCells } from "../../../../xlsx-runtime/formulas/index.ts";
import type { BookCells } from "../reading/book-cells.ts";
import { findingReferences } from "./found-references.ts";
import { FUNCTIONS, subtotal } from "./functions.ts";
import { addOlderNames } from "./older-names.ts";
import { chosenByIf, contentOf, workOnRanges } from "./operators.ts";

const TIME_LIMIT_MS = 5000;
const CONDITIONS_LIMIT_MS = 2000;
const MAX_RANGE = 2_000_000;
/** The maximum number of cached ranges. A column of running totals has a range for each of its rows. */
const KEPT_RANGES = 64;
const ONE_CELL = /^(?:(?:'(?:[^']|'')+'|[\p{L}_][\p{L}\w.]*)!)?\$?[A-Z]{1,3}\$?\d+$/iu;
const HAS_SUBTOTAL = /\bSUBTOTAL\(/i;
const ERROR = /^#(?:DIV\/0!|N\/A|NAME\?|NULL!|NUM!|REF!|VALUE!)$/;

const { FormulaError } = FormulaParser;

interface NamedSheet {
  readonly name: string;
  readonly sheet: ReadableSheet;
}

interface OpenFormula {
  /** The name of the formula's sheet. */
  readonly sheet: string;
  readonly cell: WorkbookCellRecord;
}

const isOpen = (cell: WorkbookCellRecord) => cell.value === null && cell.formula !== undefined;

/**
 * Computes formulas. A formula that needs the result of another one is postponed until that is computed. With recursive
 * calls, long chains would overflow the stack. A formula has no result if one of those that it needs has none.
 */
class Evaluation {
  readonly #deadline: number;
  readonly #waiting = new Set<WorkbookCellRecord>();
  readonly #failed = new Set<WorkbookCellRecord>();
  /** Formulas that refer to an empty cell. They display nothing, and other formulas read them as 0. */
  readonly #blank = new Set<WorkbookCellRecord>();
  readonly #ranges = new LruCache<string, CellContent[][]>(KEPT_RANGES);
  /** The uncomputed formulas that the current one needs. */
  #needed: OpenFormula[] = [];
  /** The sheet of the current formula. */
  #sheet = "";
  /** Subtotals ignore other subtotals, so that a grand total doesn't count anything twice. */
  #skipsSubtotals = false;

  readonly #parser = new FormulaParser({
    functions: FUNCTIONS,
    functionsNeedContext: {
      IF: chosenByIf,
      SUBTOTAL: (parser, ...operands) => this.#subtotalOf(parser, operands),
      ...findingReferences((text) => this.cells.names.resolve(text, this.#sheet)),
    },
    onCell: ({ sheet = "", row, col }: CellReference) => {
      const cell = this.cells.cell(this.#sheetOf(sheet), row - 1, col - 1);
      const value = this.#valueOf(sheet, cell);
      if (this.#needed.length > 0) throw new Error("Another formula comes first");
      return value;
    },
    onRange: (reference: RangeReference) =>
      this.#ranges.getOrCreate(JSON.stringify([this.#skipsSubtotals, reference]), () => this.#readRange(reference)),
    onVariable: () => {
      throw new Error("The name stands for nothing");
    },
  });

  constructor(
    private readonly cells: BookCells,
    timeLimit: number,
  ) {
    this.#deadline = performance.now() + timeLimit;
    this.#parser.funsNeedContextAndNoDataRetrieve.push("CHOOSE", "OFFSET", "INDIRECT", "SUBTOTAL");
    addOlderNames(this.#parser);
    workOnRanges(this.#parser);
  }

  get isOver(): boolean {
    return performance.now() > this.#deadline;
  }

  evaluate(first: OpenFormula): void {
    const stack = [first];
    for (let top = stack.at(-1); top && !this.isOver; top = stack.at(-1)) {
      const { sheet, cell } = top;
      this.#needed = [];
      if (isOpen(cell) && !this.#failed.has(cell)) {
        this.#waiting.add(cell);
        try {
          cell.value = this.#resultOf(sheet, cell);
        } catch {
          if (this.#needed.length === 0) this.#failed.add(cell);
        }
      }
      if (this.#needed.length > 0) stack.push(...this.#needed.slice(0, MAX_NEEDED));
      else {
        this.#waiting.delete(cell);
        stack.pop();
      }
    }
  }

  #resultOf(sheet: string, cell: WorkbookCellRecord): CellScalar {
    const place = { sheetName: sheet, row: cell.row };
    this.#sheet = sheet;
    const named = this.cells.names.resolve((cell.formula ?? "").slice(1), sheet);
    const formula = takeOwnCells(resolveTableReferences(named, this.cells.tables, place), cell);
    const result = this.#parser.parse(formula, { sheet, row: cell.row + 1, col: cell.column + 1 });
    if (result === null && ONE_CELL.test(formula)) this.#blank.add(cell);
    if (result === null) return "";
    if (typeof result === "number" || typeof result === "boolean") return result;
    if (typeof result === "string" && result.length <= MAX_CELL_TEXT) return result;
    if (result instanceof Error) return result.name;
    throw new Error("The formula has no result that a cell can hold");
  }

  #subtotalOf(parser: FormulaParser, operands: readonly unknown[]): Operand {
    this.#skipsSubtotals = true;
    try {
      return subtotal(...operands.map((operand) => ({ value: contentOf(parser, operand) })));
    } finally {
      this.#skipsSubtotals = false;
    }
  }

  #valueOf(sheet: string, cell: WorkbookCellRecord | undefined): CellContent {
    if (!cell || (this.#skipsSubtotals && HAS_SUBTOTAL.test(cell.formula ?? ""))) return null;
    if (isOpen(cell)) {
      if (this.#waiting.has(cell) || this.#failed.has(cell)) {
        this.#needed = [];
        throw new Error("The formula rests on one without a result");
      }
      this.#needed.push({ sheet, cell });
    }
    if (this.#blank.has(cell)) return 0;
    return typeof cell.value === "string" && ERROR.test(cell.value) ? new FormulaError(cell.value) : cell.value;
  }

  #readRange({ sheet = "", from, to }: RangeReference): CellContent[][] {
    const area = { startRow: from.row - 1, startColumn: from.col - 1, endRow: to.row - 1, endColumn: to.col - 1 };
    const rows: CellContent[][] = [];
    let count = 0;
    for (const row of this.cells.area(this.#sheetOf(sheet), area)) {
      count += row.length;
      if (count > MAX_RANGE || this.isOver) throw new Error("The formula takes too long");
      rows.push(row.map((cell) => this.#valueOf(sheet, cell)));
    }
    if (this.#needed.length > 0) throw new Error("Other formulas come first");
    return rows[0]?.length ? rows : [[null]];
  }

  #sheetOf(name: string): ReadableSheet {
    const sheet = this.cells.sheet(name);
    if (!sheet) throw new Error("The formula names a sheet that isn't there");
    return sheet;
  }
}

/**
 * The limit for adding items to an array in one call, which could otherwise overflow the stack. Further ones are found
 * in the next attempt.
 */
const MAX_NEEDED = 10_000;

/** Computes missing results and stores them in the cells. It stops after a few seconds. */
export function evaluateWorkbookFormulas(cells: BookCells, sheets: readonly NamedSheet[]): void {
  let evaluation: Evaluation | undefined;
  for (const { name, sheet } of sheets) {
    for (const { row, hasFormula } of sheet.xml.rows) {
      for (const cell of hasFormula ? cells.unfinished(sheet, row) : []) {
        evaluation ??= new Evaluation(cells, TIME_LIMIT_MS);
        if (evaluation.isOver) return;
        evaluation.evaluate({ sheet: name, cell });
      }
    }
  }
}

/** Functions that depend on the formula's own cell if they have no argument. */
const ASKS_OWN_PLACE = /\b(?:ROW|COLUMN)\(\s*\)/i;

/**
 * Computes formulas that don't belong to a cell, such as the condition of a format. All of them together have a few
 * seconds.
 */
export class Conditions {
  #evaluation: Evaluation | undefined;
  readonly #results = new LruCache<string, CellScalar>(10_000);

  constructor(private readonly cells: BookCells) {}

  get isOver(): boolean {
    return this.#evaluation?.isOver ?? false;
  }

  /** The result of the formula for a cell. Null if there is none. */
  valueOf(sheet: string, formula: string, row: number, column: number): CellScalar {
    const place = ASKS_OWN_PLACE.test(formula) ? cellKey(row, column) : "";
    return this.#results.getOrCreate(`${place} ${sheet} ${formula}`, () => {
      this.#evaluation ??= new Evaluation(this.cells, CONDITIONS_LIMIT_MS);
      const cell: WorkbookCellRecord = { row, column, value: null, formula: `=${formula}` };
      this.#evaluation.evaluate({ sheet, cell });
      return cell.value;
    });
  }
}
