/** SUM, COUNT, MAX and similar functions over ranges, computed from column indexes. */
import {
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
  type IFunctionNames,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { corrected } from "../corrected-functions.ts";
import type { ColumnCells } from "./column-cells.ts";
import { asValue, type ColumnRange, columnOf, valueAt, WHOLE_COLUMN } from "./column-memory.ts";
import { errorAt } from "./errors.ts";
import { Sum } from "./exact-sums.ts";
import { BLANK, ERROR, NUMBER, TEXT } from "./kinds.ts";

/** Ranges with fewer rows are added directly, which is faster than extending the running totals. */
const FEW_ROWS = 32;

type Measure = (column: ColumnRange) => number | ErrorValueObject;

/** Remembers a result for each range until one of its cells changes. */
function memoized(name: string, measure: Measure): Measure {
  return (column) => {
    const { cells, start, end } = column;
    const key = `${name} ${start} ${end}`;
    const known = cells.findings.get(key);
    if (known !== undefined) return known;
    const result = measure(column);
    if (typeof result === "number") cells.findings.set(key, result);
    return result;
  };
}

const sum: Measure = ({ cells, start, end }) => {
  const known = end - start > FEW_ROWS ? cells.totalOf(start, end) : undefined;
  if (known !== undefined) return known;
  const total = new Sum();
  for (let row = start; row < end; row++) {
    const kind = cells.kindAt(row);
    if (kind === ERROR) return errorAt(cells, row);
    if (kind === NUMBER) total.add(cells.numberAt(row));
  }
  return total.value;
};

const countOf = (name: string, isCounted: (cells: ColumnCells, row: number) => boolean): Measure =>
  memoized(name, ({ cells, start, end }) => {
    let count = 0;
    for (let row = start; row < end; row++) if (isCounted(cells, row)) count++;
    return count;
  });

/** The row with the largest or smallest number, or -1 if there are no numbers. */
const extremeRow = (name: string, isBeyond: (number: number, before: number) => boolean): Measure =>
  memoized(name, ({ cells, start, end }) => {
    let found = -1;
    for (let row = start; row < end; row++) {
      const kind = cells.kindAt(row);
      if (kind === ERROR) return errorAt(cells, row);
      if (kind === NUMBER && (found < 0 || isBeyond(cells.numberAt(row), cells.numberAt(found)))) found = row;
    }
    return found;
  });

const countNumbers = countOf("numbers", (cells, row) => cells.kindAt(row) === NUMBER);
const countFilled = countOf("filled", (cells, row) => cells.kindAt(row) !== BLANK);
const countShown = countOf("shown", (cells, row) => {
  const kind = cells.kindAt(row);
  return kind !== BLANK && (kind !== TEXT || cells.textAt(row) !== "");
});

function countBlank(column: ColumnRange): number | ErrorValueObject {
  const shown = countShown(column);
  return typeof shown === "number" ? column.rowCount - shown : shown;
}

/** The result for each column of the range. Undefined if one of them isn't indexed. */
function measureAll(range: BaseReferenceObject, measure: Measure): number[] | ErrorValueObject | undefined {
  const { startColumn, endColumn } = range.getRangePosition();
  const results: number[] = [];
  for (let at = 0; at <= endColumn - startColumn; at++) {
    const column = columnOf(range, at);
    const result = column && measure(column);
    if (typeof result !== "number") return result;
    results.push(result);
  }
  return results;
}

function addAll(range: BaseReferenceObject, measure: Measure): BaseValueObject | undefined {
  const results = measureAll(range, measure);
  if (!Array.isArray(results)) return results;
  const total = new Sum();
  for (const result of results) total.add(result);
  return NumberValueObject.create(total.value);
}

type Values = readonly FunctionVariantType[];
type Calculate = BaseFunction["calculate"];
/** Computes a total, or returns undefined to leave it to `calculate`, the engine's own function. */
type Total = (values: Values, calculate: Calculate) => ReturnType<Calculate> | undefined;

const rangesIn = (values: Values) => values.filter((value) => value instanceof BaseReferenceObject);

const total: Total = (values, calculate) =>
  calculate(...values.map((value) => (value instanceof BaseReferenceObject && addAll(value, sum)) || asValue(value)));

const countIn = (result: ReturnType<Calculate>) => (result instanceof NumberValueObject ? result.getValue() : 0);

const counting =
  (measure: Measure): Total =>
  (values, calculate) => {
    const others = values.filter((value) => !(value instanceof BaseReferenceObject)).map(asValue);
    const result = new Sum();
    if (others.length > 0) result.add(countIn(calculate(...others)));
    for (const range of rangesIn(values)) {
      const count = addAll(range, measure);
      if (!count?.isNumber()) return undefined;
      result.add(Number(count.getValue()));
    }
    return NumberValueObject.create(result.value);
  };

const extreme =
  (name: string, isBeyond: (number: number, before: number) => boolean): Total =>
  (values, calculate) => {
    const measure = extremeRow(name, isBeyond);
    const candidates: BaseValueObject[] = [];
    for (const value of values) {
      const rows = value instanceof BaseReferenceObject ? measureAll(value, measure) : undefined;
      if (!(value instanceof BaseReferenceObject) || !rows) candidates.push(asValue(value));
      else if (!Array.isArray(rows)) return rows;
      else {
        const { startColumn } = value.getRangePosition();
        for (const [at, row] of rows.entries()) if (row >= 0) candidates.push(valueAt(value, row, startColumn + at));
      }
    }
    return candidates.length > 0 ? calculate(...candidates) : NumberValueObject.create(0);
  };

const average: Total = (values) => {
  const ranges = rangesIn(values);
  if (ranges.length !== values.length) return undefined;
  const [all, count] = [new Sum(), new Sum()];
  for (const range of ranges) {
    const [ofRange, counted] = [addAll(range, sum), addAll(range, countNumbers)];
    if (!ofRange || !counted || ofRange.isError()) return ofRange;
    all.add(Number(ofRange.getValue()));
    count.add(Number(counted.getValue()));
  }
  return count.value === 0
    ? ErrorValueObject.create(ErrorType.DIV_BY_ZERO)
    : NumberValueObject.create(all.value).divided(NumberValueObject.create(count.value));
};

/** ROWS. For a whole column, the engine would count only the rows of the grid. */
const rows: Total = ([range]) =>
  range instanceof BaseReferenceObject && range.isColumn() ? NumberValueObject.create(WHOLE_COLUMN) : undefined;

const TOTALS: Readonly<Record<string, Total>> = {
  SUM: total,
  COUNT: counting(countNumbers),
  COUNTA: counting(countFilled),
  // A deleted range is an error, and must not count as a range without empty cells.
  COUNTBLANK: (values, calculate) =>
    values.find((value) => value instanceof ErrorValueObject) ?? counting(countBlank)(values, calculate),
  ROWS: rows,
  AVERAGE: average,
  MAX: extreme("largest", (number, before) => number > before),
  MIN: extreme("smallest", (number, before) => number < before),
};

export const TOTAL_FUNCTIONS = Object.keys(TOTALS);

export function speedUpTotal(name: IFunctionNames, own: BaseFunction): BaseFunction {
  const compute = TOTALS[String(name)];
  if (!compute) return own;
  const faster = corrected(
    own,
    (calculate) =>
      (...values) =>
        compute(values, calculate) ?? calculate(...values.map(asValue)),
  );
  faster.needsReferenceObject = true;
  return faster;
}
