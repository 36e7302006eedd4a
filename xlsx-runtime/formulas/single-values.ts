/**
 * Converts between the two notations for implicit intersection, in which a formula uses only the cell of a range in its
 * own row or column. People write @A:A. In files, this is the default if a function or an operator needs a single
 * value, unless the formula is marked as an array formula.
 */
import { areaContains, type CellArea, type CellPosition, cellCountOf, parseArea } from "../../shared/workbook/index.ts";
import { ARGUMENT_COUNTS } from "./argument-counts.ts";
import { type FormulaToken, formulaTokens, OPERATOR_PRIORITIES, Unreadable } from "./formula-tokens.ts";
import { computesArrays, takesRange } from "./range-places.ts";
import { rewriteCode } from "./segments.ts";
import { type FormulaTable, resolveTableReferences } from "./table-areas.ts";
import { cornersOf, cornersText, readFormulaReferences, replaceReferenceTokens, sheetNameMatches } from "./tokens.ts";

/** What names mean in the formulas of a sheet. */
export interface FormulaScope {
  readonly sheetName: string;
  readonly tables: readonly FormulaTable[];
  /** The formula of a name. For names that belong to a sheet, the name contains the sheet. */
  readonly meaningOf: (name: string) => string | undefined;
}

interface Cells {
  readonly kind: "cells";
  readonly start: number;
  readonly text: string;
}

type Operand =
  | Cells
  | { readonly kind: "call"; readonly name: string; readonly values: readonly Expression[] }
  | { readonly kind: "brackets"; readonly values: readonly Expression[] }
  | { readonly kind: "array" | "other" };

interface Expression {
  readonly operands: readonly Operand[];
  /** Whether the operands are used for a computation, and not just returned. */
  readonly isComputed: boolean;
  readonly isCompared: boolean;
}

const CELL = /^(?:.*!)?\$?[A-Z]{1,3}\$?\d{1,7}$/iu;
const OTHER: Operand = { kind: "other" };

function read(formula: string): Expression {
  const tokens = formulaTokens(formula);
  let at = 0;
  const isNext = (sign: string) => tokens[at]?.kind === "sign" && tokens[at]?.text === sign;
  const endOf = (token: FormulaToken | undefined) => (token ? token.at + token.text.length : formula.length);
  function need(sign: string): void {
    if (!isNext(sign)) throw new Unreadable();
    at++;
  }

  function readList(): Expression[] {
    const values: Expression[] = [];
    need("(");
    if (!isNext(")")) {
      values.push(readExpression());
      while (isNext(",")) {
        at++;
        values.push(readExpression());
      }
    }
    need(")");
    return values;
  }

  function readOperand(): Operand {
    const token = tokens[at];
    if (!token) throw new Unreadable();
    if (token.text === "(") return { kind: "brackets", values: readList() };
    at++;
    if (token.kind === "array") return { kind: "array" };
    const isRows = token.kind === "number" && isNext(":");
    if (token.kind !== "word" && !isRows) return OTHER;
    if (!isNext("(") || (tokens[at]?.isAfterBlank && CELL.test(token.text)))
      return { kind: "cells", start: token.at, text: token.text };
    return { kind: "call", name: token.text.toUpperCase().replace(/^(?:_XLFN\.|_XLWS\.)+/, ""), values: readList() };
  }

  /** Reads a reference with everything that is joined to it, as in A1:B2. */
  function readReference(): Operand {
    const first = tokens[at];
    let operand = readOperand();
    while (
      isNext(":") ||
      isNext("#") ||
      (tokens[at]?.isAfterBlank && /^(?:word|number)$/.test(tokens[at]?.kind ?? ""))
    ) {
      const isRange = isNext(":");
      if (isRange || isNext("#")) at++;
      if (isRange || tokens[at - 1]?.text !== "#") {
        const next = readOperand();
        const isPlain = isRange && operand.kind === "cells" && (next.kind === "cells" || next === OTHER);
        const start = first?.at ?? 0;
        operand = isPlain ? { kind: "cells", start, text: formula.slice(start, endOf(tokens[at - 1])) } : OTHER;
      } else operand = OTHER;
    }
    return operand;
  }

  function readExpression(): Expression {
    const operands: Operand[] = [];
    let [isComputed, isCompared] = [false, false];
    if (isNext(",") || isNext(")")) return { operands, isComputed, isCompared };
    for (;;) {
      while (isNext("+") || isNext("-")) {
        isComputed ||= isNext("-");
        at++;
      }
      if (isNext("@")) {
        at++;
        readReference();
        operands.push(OTHER);
      } else operands.push(readReference());
      while (isNext("%")) {
        isComputed = true;
        at++;
      }
      const sign = tokens[at]?.text ?? "";
      if (!OPERATOR_PRIORITIES.has(sign)) return { operands, isComputed, isCompared };
      isComputed = true;
      isCompared ||= /[<>=]/.test(sign);
      at++;
    }
  }

  const whole = readExpression();
  if (at < tokens.length) throw new Unreadable();
  return whole;
}

const MAX_NESTING = 8;

interface Area {
  readonly sheet: string;
  readonly area: CellArea;
  /** Whether a copy of the formula refers to the same rows of a column, or the same columns of a row. */
  readonly isFixed: boolean;
}

/** The cells of a reference, if there are several. "somewhere" if they are only known when the formula is computed. */
function severalCells(
  text: string,
  scope: FormulaScope,
  place: CellPosition,
  nesting = 0,
): Area | "somewhere" | undefined {
  const plain = resolveTableReferences(text, scope.tables, { sheetName: scope.sheetName, row: place.row });
  const meaning = scope.meaningOf(plain);
  if (meaning !== undefined) {
    if (nesting > MAX_NESTING) return undefined;
    const expression = readOrNothing(meaning.replace(/^=/, ""));
    const [only] = expression?.operands ?? [];
    if (only?.kind === "cells" && !expression?.isComputed) return severalCells(only.text, scope, place, nesting + 1);
    return expression && hasSeveralResults(expression, scope, place, nesting + 1) ? "somewhere" : undefined;
  }
  const [reference] = readFormulaReferences(plain);
  if (!reference || cellCountOf(reference.area) === 1 || reference.qualifier?.includes(":")) return undefined;
  const { area, qualifier = scope.sheetName } = reference;
  const [first, last = first] = cornersOf(plain.replace(/^.*!/s, ""));
  const isAcross = area.startRow === area.endRow;
  const isFixed = isAcross
    ? first?.column === undefined || Boolean(first.fixedColumn && last?.fixedColumn)
    : first?.row === undefined || Boolean(first.fixedRow && last?.fixedRow);
  return { sheet: qualifier, area, isFixed };
}

const readOrNothing = (formula: string): Expression | undefined => {
  try {
    return read(formula);
  } catch (error) {
    if (error instanceof Unreadable) return undefined;
    throw error;
  }
};

const HANDING_ON = new Set(["CHOOSE", "IF"]);
const TRUTHS = new Set(["AND", "OR", "XOR"]);
const FINDING_CELLS = new Set(["INDIRECT", "OFFSET"]);

function hasSeveralResults(expression: Expression, scope: FormulaScope, place: CellPosition, nesting: number): boolean {
  return expression.operands.some((operand) => {
    if (operand.kind === "cells") return severalCells(operand.text, scope, place, nesting) !== undefined;
    if (operand.kind === "array") return true;
    if (operand.kind === "brackets") return operand.values.some((one) => hasSeveralResults(one, scope, place, nesting));
    if (operand.kind !== "call" || operand.name === "LAMBDA") return false;
    const { name, values } = operand;
    if (FINDING_CELLS.has(name)) return name === "INDIRECT" || values.length > 3;
    return values.some(
      (value, at) => (HANDING_ON.has(name) || !takesRange(name, at)) && hasSeveralResults(value, scope, place, nesting),
    );
  });
}

/**
 * The references in an argument that can be a range. Either each of them is reduced to a single cell, or the argument
 * is computed for all cells.
 */
interface Argument {
  /** Whether the function expects Booleans, like AND. Comparisons in its arguments refer to single cells, as in IF. */
  readonly isTruth: boolean;
  readonly single: { readonly start: number; readonly cells: Area | "somewhere" }[];
  /**
   * Whether the argument selects records or returns whole ranges, as in SUM((A1:A9="x")*B1:B9) and
   * SUM(IF(A1:A9>5,B1:B9)).
   */
  isForAll: boolean;
}

type Taking = "one" | { readonly argument: Argument; readonly isWhole: boolean };

interface Signed {
  readonly formula: string;
  /**
   * Whether the formula is computed for whole ranges. Other programs only do so if it is marked as an array formula.
   */
  readonly needsMark: boolean;
}

/**
 * Formulas in which no range is reduced to a single cell, with all numbers replaced. In a long list, most formulas
 * differ only in these.
 */
const plainShapes = new WeakMap<FormulaScope, Set<string>>();
const MAX_SHAPES = 5000;

/**
 * Adds the "@" signs to a formula from a file that isn't marked as an array formula. If an argument of a function such
 * as SUM can't refer to a single cell, it is computed for all cells: some programs omit the mark that
 * =SUM((Sheet2!A1:A9="x")*Sheet2!B1:B9) requires.
 */
export function withSingleSigns(formula: string, scope: FormulaScope, place: CellPosition): Signed {
  const shape = formula.replace(/\d+/g, "1");
  const shapes = plainShapes.get(scope) ?? new Set();
  plainShapes.set(scope, shapes);
  if (shapes.has(shape)) return { formula, needsMark: false };
  const signs: number[] = [];
  let [isPlain, needsMark] = [true, false];

  function take({ start, text }: Cells, taking: Taking): void {
    const cells = severalCells(text, scope, place);
    if (taking !== "one" && taking.isWhole) {
      taking.argument.isForAll ||= cells !== undefined;
      return;
    }
    isPlain &&= cells === undefined && !text.includes(":");
    if (cells === undefined) return;
    if (taking === "one") signs.push(start);
    else taking.argument.single.push({ start, cells });
  }

  function settle({ single, isForAll }: Argument): void {
    const isMeantForOne =
      !isForAll &&
      single.every(
        ({ cells }) =>
          cells !== "somewhere" &&
          cells.isFixed &&
          sheetNameMatches(cells.sheet, scope.sheetName) &&
          ownCell(cells.area, place) !== undefined,
      );
    if (isMeantForOne) signs.push(...single.map(({ start }) => start));
    else needsMark ||= single.length > 0;
  }

  function walk({ operands, isComputed, isCompared }: Expression, given: Taking): void {
    const taking = isComputed ? eachOf(given) : given;
    if (isCompared && typeof taking !== "string") taking.argument.isForAll ||= !taking.argument.isTruth;
    for (const operand of operands) {
      if (operand.kind === "cells") take(operand, taking);
      else if (operand.kind === "brackets") for (const value of operand.values) walk(value, taking);
      else if (operand.kind === "call")
        for (const [at, value] of operand.values.entries()) walkArgument(operand.name, at, value, taking);
    }
  }

  function walkArgument(name: string, at: number, value: Expression, taking: Taking): void {
    if (computesArrays(name, at)) return;
    if (HANDING_ON.has(name) && at > 0) walk(value, taking);
    else if (!takesRange(name, at) && ARGUMENT_COUNTS.has(name)) walk(value, eachOf(taking));
    else {
      const argument: Argument = { isTruth: TRUTHS.has(name), single: [], isForAll: false };
      walk(value, { argument, isWhole: true });
      settle(argument);
    }
  }

  const expression = readOrNothing(formula);
  if (expression) walk(expression, "one");
  if (isPlain && shapes.size < MAX_SHAPES) shapes.add(shape);
  if (signs.length === 0) return { formula, needsMark };
  const ends = [...new Set(signs)].sort((one, other) => one - other);
  const parts = [0, ...ends].map((start, at) => formula.slice(start, ends[at]));
  return { formula: parts.join("@"), needsMark };
}

const SHEET_OR_SIGN = /'(?:[^']|'')*'|@/g;

interface Unsigned {
  readonly formula: string;
  /**
   * Whether the formula must be marked as an array formula in the file. Otherwise, other programs would reduce some
   * ranges to single cells.
   */
  readonly needsMark: boolean;
}

/**
 * Removes the "@" signs for a file, if they would be the same when the file is read again. Otherwise, the formula needs
 * the mark.
 */
export function withoutSingleSigns(formula: string, scope: FormulaScope, place: CellPosition): Unsigned {
  const signed = formula.replace(/^=/, "");
  const unsigned = rewriteCode(signed, (code) => code.replace(SHEET_OR_SIGN, (part) => (part === "@" ? "" : part)));
  const read = withSingleSigns(unsigned, scope, place);
  const isAlike = read.formula === signed && !read.needsMark;
  return { formula: isAlike ? unsigned : signed, needsMark: !isAlike };
}

const eachOf = (taking: Taking): Taking => (typeof taking === "string" ? taking : { ...taking, isWhole: false });

/** The cell of a column in the formula's row, or the cell of a row in the formula's column. */
function ownCell(area: CellArea, place: CellPosition): CellPosition | undefined {
  const row = area.startRow === area.endRow ? area.startRow : place.row;
  const column = area.startColumn === area.endColumn ? area.startColumn : place.column;
  const isOneLine = area.startRow === area.endRow || area.startColumn === area.endColumn;
  return isOneLine && areaContains(area, row, column) ? { row, column } : undefined;
}

const TAKEN = "\uE000";

/** Replaces each range with "@" by its cell for this formula. This is for engines that don't support the sign. */
export function takeOwnCells(formula: string, place: CellPosition): string {
  if (!formula.includes("@")) return formula;
  return rewriteCode(formula, (code) =>
    replaceReferenceTokens(code, (_, token, at) => {
      const isSigned = /@\s*$/.test(code.slice(0, at)) && !/^\s*:/.test(code.slice(at + token.length));
      return isSigned ? TAKEN + ownCellText(token, place) : token;
    }).replace(/@\s*\uE000/g, ""),
  );
}

function ownCellText(reference: string, place: CellPosition): string {
  const [, prefix = "", body = ""] = /^(.*!)?(.*)$/s.exec(reference) ?? [];
  const area = parseArea(body);
  const cell = area && ownCell(area, place);
  const [corner] = cornersOf(body);
  if (!area || !cell || !corner) return "#VALUE!";
  // The new reference is relative if it depends on the formula's position.
  const fixedRow = area.startRow === area.endRow && corner.fixedRow;
  const fixedColumn = area.startColumn === area.endColumn && corner.fixedColumn;
  return prefix + cornersText([{ ...cell, fixedRow, fixedColumn }]);
}
