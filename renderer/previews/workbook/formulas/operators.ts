/**
 * Operators for whole ranges, as in SUMPRODUCT((A2:A9="East")*B2:B9). Those of the parser use only the first cell of a
 * range, distinguish upper and lower case, and treat an empty cell as different from "".
 */
import FormulaParser, { type Argument, type CellContent, type Operand, type SheetFunction } from "fast-formula-parser";
import { maxOf } from "../../../../shared/index.ts";
import { numberInText } from "../../../../xlsx-runtime/numbers/index.ts";
import { compared } from "../reading/conditional/comparing.ts";

/** Comparisons by the order of two values, which is negative if the first one is smaller. */
export const ORDERS = new Map<string, (order: number) => boolean>([
  ["=", (order) => order === 0],
  ["<>", (order) => order !== 0],
  ["<", (order) => order < 0],
  [">", (order) => order > 0],
  ["<=", (order) => order <= 0],
  [">=", (order) => order >= 0],
]);

/** Functions that take single values. For a range, they are computed for each of its cells. */
const OF_SINGLE_VALUES = `ABS DAY EXACT FIND HOUR IFERROR INT ISBLANK ISERROR ISNUMBER ISTEXT LEFT LEN LOWER MID MINUTE
  MOD MONTH N RIGHT ROUND ROUNDDOWN ROUNDUP SEARCH SUBSTITUTE TEXT TRIM TRUNC UPPER VALUE WEEKDAY YEAR`.split(/\s+/);

const isRange = (value: Operand): value is CellContent[][] => Array.isArray(value);

/** A single row, column or cell is repeated to match the size of the other range. */
function cellAt(value: Operand, row: number, column: number): CellContent {
  if (!isRange(value)) return value;
  const cells = value[value.length === 1 ? 0 : row];
  return cells?.[cells.length === 1 ? 0 : column] ?? null;
}

export function overCells(values: readonly Operand[], apply: (cells: readonly CellContent[]) => CellContent): Operand {
  const ranges = values.filter(isRange);
  if (ranges.length === 0) return apply(values.map((value) => cellAt(value, 0, 0)));
  const height = maxOf(
    ranges.map(({ length }) => length),
    1,
  );
  const width = maxOf(
    ranges.map(([first = []]) => first.length),
    1,
  );
  return Array.from({ length: height }, (_, row) =>
    Array.from({ length: width }, (_, column) => apply(values.map((value) => cellAt(value, row, column)))),
  );
}

function forEachCell(own: SheetFunction): SheetFunction {
  const ofCells = (args: readonly Argument[]): CellContent => {
    try {
      const result = own(...args);
      return isRange(result) ? (result[0]?.[0] ?? null) : result;
    } catch (error) {
      if (error instanceof FormulaParser.FormulaError) return error;
      throw error;
    }
  };
  return (...args) => {
    const values = args.map(({ value }) => value);
    if (!values.some(isRange)) return own(...args);
    return overCells(values, (cells) => ofCells(cells.map((value, at) => ({ ...args[at], value, isArray: false }))));
  };
}

export const contentOf = ({ utils }: FormulaParser, operand: unknown): Operand =>
  operand === null || operand === undefined ? null : utils.extractRefValue(operand).val;

function isTrue(value: CellContent): boolean {
  if (typeof value === "string") throw FormulaParser.FormulaError.VALUE;
  return Boolean(value);
}

/** Only the chosen argument is evaluated. */
export function chosenByIf(parser: FormulaParser, test: unknown, then?: unknown, otherwise: unknown = false): unknown {
  const holds = contentOf(parser, test);
  if (holds instanceof Error) return holds;
  if (!isRange(holds)) return (isTrue(holds) ? then : otherwise) ?? 0;
  return overCells([holds, contentOf(parser, then), contentOf(parser, otherwise)], ([one = null, yes = 0, no = 0]) =>
    one instanceof Error ? one : isTrue(one) ? yes : no,
  );
}

/** Texts such as "50%" are used as numbers. */
const counted = (value: CellContent): CellContent =>
  typeof value === "string" ? (numberInText(value) ?? FormulaParser.FormulaError.VALUE) : value;

export function workOnRanges(parser: FormulaParser): void {
  const { utils, functions } = parser;
  utils.applyInfix = (left, operator, right) =>
    overCells([contentOf(parser, left), contentOf(parser, right)], ([a = null, b = null]) => {
      if (a instanceof Error) return a;
      if (b instanceof Error) return b;
      const order = ORDERS.get(operator);
      // Without rounding, the difference of two equal sums could be 4E-16.
      if (operator === "-" && typeof a === "number" && typeof b === "number" && compared(a, b) === 0) return 0;
      if (order) return order(compared(a, b));
      const [left, right] = operator === "&" ? [a, b] : [counted(a), counted(b)];
      return utils._applyInfix({ val: left }, operator, { val: right });
    });
  utils.applyPrefix = (signs, operand) =>
    overCells([contentOf(parser, operand)], ([value = null]) =>
      // The signs are applied one by one, since two of them convert a Boolean to a number.
      signs.reduce<CellContent>(
        (result, sign) => (sign === "-" ? utils._applyPrefix([sign], counted(result)) : result),
        value,
      ),
    );
  parser.checkFormulaResult = (operand) => {
    const result = contentOf(parser, operand);
    if (isRange(result)) {
      if (result.length > 1 || result.some(({ length }) => length > 1)) throw new Error("A cell can't hold a range");
      return result[0]?.[0] ?? null;
    }
    if (typeof result !== "number" || Number.isFinite(result)) return result;
    return Number.isNaN(result) ? FormulaParser.FormulaError.VALUE : FormulaParser.FormulaError.NUM;
  };
  for (const name of OF_SINGLE_VALUES) {
    const own = functions[name];
    if (own) functions[name] = forEachCell(own);
  }
}
