/** COUNTIF, SUMIFS and similar functions, computed from the indexes of the columns that they read. */
import {
  ArrayValueObject,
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
import type { Condition } from "./column-cells.ts";
import { type ColumnRange, columnOf, valueAt } from "./column-memory.ts";
import { conditionOn } from "./conditions.ts";
import { errorAt } from "./errors.ts";
import { Sum } from "./exact-sums.ts";
import { ERROR, NUMBER } from "./kinds.ts";
import { countBefore } from "./rows.ts";

interface ColumnCondition {
  readonly range: ColumnRange;
  readonly condition: Condition;
}

/** Summarises the values in the rows that meet all conditions. */
interface Summary {
  add(number: number, row: number): void;
  /** The result. `valueAt` gives the value of a row with its format. */
  result(valueAt: (row: number) => BaseValueObject): BaseValueObject;
}

const numberOf = (value: number) => NumberValueObject.create(value);

const SUMMARIES = {
  SUM(): Summary {
    const sum = new Sum();
    return { add: (number) => sum.add(number), result: () => numberOf(sum.value) };
  },
  AVERAGE(): Summary {
    const sum = new Sum();
    let count = 0;
    return {
      add(number) {
        sum.add(number);
        count++;
      },
      result: () =>
        count === 0 ? ErrorValueObject.create(ErrorType.DIV_BY_ZERO) : numberOf(sum.value).divided(numberOf(count)),
    };
  },
  MAX: () => extreme((number, before) => number > before),
  MIN: () => extreme((number, before) => number < before),
} satisfies Record<string, () => Summary>;

function extreme(isBeyond: (number: number, before: number) => boolean): Summary {
  let found: { readonly number: number; readonly row: number } | undefined;
  return {
    add(number, row) {
      if (!found || isBeyond(number, found.number)) found = { number, row };
    },
    result: (valueAt) => (found ? valueAt(found.row) : numberOf(0)),
  };
}

/** Calls `visit` with the index of each row that meets all conditions, until it returns false. */
function visitMatches(conditions: readonly ColumnCondition[], end: number, visit: (at: number) => boolean): void {
  const [first, ...others] = [...conditions].sort(
    (a, b) =>
      (a.condition.rows?.length ?? Number.POSITIVE_INFINITY) - (b.condition.rows?.length ?? Number.POSITIVE_INFINITY),
  );
  if (!first) return;
  const isMet = (at: number) => others.every(({ range, condition }) => condition.isMet(range.start + at));
  const { range, condition } = first;
  const { rows } = condition;
  if (!rows) {
    for (let at = 0; at < end; at++) if (condition.isMet(range.start + at) && isMet(at) && !visit(at)) return;
    return;
  }
  for (let next = countBefore(rows, range.start); next < rows.length; next++) {
    const at = (rows[next] ?? end) - range.start;
    if (at >= end || (isMet(at) && !visit(at))) return;
  }
}

/** The index after the last row in which any of the ranges may have a value. */
const endOf = (ranges: readonly ColumnRange[]) => Math.max(...ranges.map(({ start, end }) => end - start));

function countMatches(conditions: readonly ColumnCondition[]): BaseValueObject {
  const ranges = conditions.map(({ range }) => range);
  const end = endOf(ranges);
  let count = 0;
  visitMatches(conditions, end, () => {
    count++;
    return true;
  });
  const below = (ranges[0]?.rowCount ?? 0) - end;
  const meetsEmpty = below > 0 && conditions.every(({ range, condition }) => condition.isMet(range.start + end));
  return numberOf(meetsEmpty ? count + below : count);
}

function summarize(
  summary: Summary,
  target: BaseReferenceObject,
  conditions: readonly ColumnCondition[],
): BaseValueObject | undefined {
  const column = columnIn(target);
  if (!column || column.rowCount !== conditions[0]?.range.rowCount) return undefined;
  let error: BaseValueObject | undefined;
  const { cells, start } = column;
  visitMatches(conditions, endOf([column, ...conditions.map(({ range }) => range)]), (at) => {
    const kind = cells.kindAt(start + at);
    if (kind === NUMBER) summary.add(cells.numberAt(start + at), start + at);
    else if (kind === ERROR) error = errorAt(cells, start + at);
    return error === undefined;
  });
  return error ?? summary.result((row) => valueAt(target, row, target.getRangePosition().startColumn));
}

type Pair = readonly [range: FunctionVariantType | undefined, criterion: FunctionVariantType | undefined];

const textOf = (criterion: BaseValueObject) =>
  criterion instanceof ErrorValueObject ? criterion.getErrorType() : String(criterion.getValue() ?? 0);

/** The conditions with their columns. Undefined if a range isn't a single column, or if the ranges differ in length. */
function conditionsOf(pairs: readonly Pair[], criteria: readonly BaseValueObject[]): ColumnCondition[] | undefined {
  const conditions: ColumnCondition[] = [];
  for (const [at, [reference]] of pairs.entries()) {
    const range = columnIn(reference);
    const criterion = criteria[at];
    if (!range || !criterion) return undefined;
    const condition = conditionOn(range.cells, textOf(criterion));
    if (!condition || range.rowCount !== (conditions[0]?.range ?? range).rowCount) return undefined;
    conditions.push({ range, condition });
  }
  return conditions.length > 0 ? conditions : undefined;
}

function columnIn(reference: FunctionVariantType | undefined): ColumnRange | undefined {
  if (!(reference instanceof BaseReferenceObject)) return undefined;
  const { startColumn, endColumn } = reference.getRangePosition();
  return startColumn === endColumn ? columnOf(reference) : undefined;
}

/**
 * The most results for arrays of criteria. A whole column combined with a whole row would block the page for minutes.
 */
const MAX_RESULTS = 500_000;

/** Computes a result for each element if criteria are arrays. An array with a single row or column is repeated. */
function forEachCriterion(
  pairs: readonly Pair[],
  compute: (criteria: readonly BaseValueObject[]) => BaseValueObject | undefined,
): BaseValueObject | undefined {
  const criteria = pairs.flatMap(([, criterion]) => (criterion ? [singleOrList(criterion)] : []));
  const lists = criteria.filter((one) => one instanceof ArrayValueObject);
  const [list] = lists;
  if (criteria.length !== pairs.length) return undefined;
  if (!list) return compute(criteria);
  const rowCount = Math.max(...lists.map((one) => one.getRowCount()));
  const columnCount = Math.max(...lists.map((one) => one.getColumnCount()));
  if (lists.length > 1 && rowCount * columnCount > MAX_RESULTS) return ErrorValueObject.create(ErrorType.SPILL);
  const results: BaseValueObject[][] = [];
  for (let row = 0; row < rowCount; row++) {
    const line: BaseValueObject[] = [];
    for (let column = 0; column < columnCount; column++) {
      const wanted = criteria.flatMap((one) =>
        one instanceof ArrayValueObject ? (placeIn(one, row, column) ?? []) : one,
      );
      const result = wanted.length < criteria.length ? ErrorValueObject.create(ErrorType.NA) : compute(wanted);
      if (!result) return undefined;
      line.push(result);
    }
    results.push(line);
  }
  const place = { unitId: "", sheetId: "", row: -1, column: -1 };
  return ArrayValueObject.create({ calculateValueList: results, rowCount, columnCount, ...place });
}

/** The element for a row and column of the result. Undefined beyond the end of the array. */
function placeIn(list: ArrayValueObject, row: number, column: number): BaseValueObject | undefined {
  const [rows, columns] = [list.getRowCount(), list.getColumnCount()];
  const [y, x] = [rows === 1 ? 0 : row, columns === 1 ? 0 : column];
  return y < rows && x < columns ? (list.get(y, x) ?? numberOf(0)) : undefined;
}

function singleOrList(criterion: FunctionVariantType): BaseValueObject {
  const value = criterion instanceof BaseReferenceObject ? criterion.toArrayValueObject() : criterion;
  const isOne = value instanceof ArrayValueObject && value.getRowCount() === 1 && value.getColumnCount() === 1;
  return isOne ? (value.get(0, 0) ?? numberOf(0)) : value;
}

const pairsOf = (values: readonly FunctionVariantType[]): Pair[] =>
  values.flatMap((value, at): Pair[] => (at % 2 === 0 ? [[value, values[at + 1]]] : []));

type Compute = (...values: FunctionVariantType[]) => BaseValueObject | undefined;

const countIfs: Compute = (...values) =>
  forEachCriterion(pairsOf(values), (criteria) => {
    const conditions = conditionsOf(pairsOf(values), criteria);
    return conditions && countMatches(conditions);
  });

/** COUNTIF, whose range may have several columns. */
const countIf: Compute = (range, criterion) => {
  if (!(range instanceof BaseReferenceObject)) return undefined;
  const { startColumn, endColumn } = range.getRangePosition();
  if (startColumn === endColumn) return countIfs(range, ...(criterion ? [criterion] : []));
  return forEachCriterion([[range, criterion]], ([wanted]) => {
    let count = 0;
    for (let at = 0; at <= endColumn - startColumn; at++) {
      const column = columnOf(range, at);
      const condition = column && wanted && conditionOn(column.cells, textOf(wanted));
      if (!column || !condition) return undefined;
      count += Number(countMatches([{ range: column, condition }]).getValue());
    }
    return numberOf(count);
  });
};

const summaryIfs =
  (create: () => Summary): Compute =>
  (target, ...values) =>
    forEachCriterion(pairsOf(values), (criteria) => {
      const conditions = conditionsOf(pairsOf(values), criteria);
      return conditions && target instanceof BaseReferenceObject ? summarize(create(), target, conditions) : undefined;
    });

/**
 * SUMIF and AVERAGEIF. The first range is checked against the condition, and also has the values if there is no other.
 */
const summaryIf =
  (create: () => Summary): Compute =>
  (range, criterion, target = range) =>
    range && criterion && target ? summaryIfs(create)(target, range, criterion) : undefined;

const COMPUTED: Readonly<Record<string, Compute>> = {
  COUNTIF: countIf,
  COUNTIFS: countIfs,
  SUMIF: summaryIf(SUMMARIES.SUM),
  SUMIFS: summaryIfs(SUMMARIES.SUM),
  AVERAGEIF: summaryIf(SUMMARIES.AVERAGE),
  AVERAGEIFS: summaryIfs(SUMMARIES.AVERAGE),
  MAXIFS: summaryIfs(SUMMARIES.MAX),
  MINIFS: summaryIfs(SUMMARIES.MIN),
};

/** Computes a conditional function from column indexes. If that isn't possible, the engine's own function is used. */
export function speedUpConditional(name: IFunctionNames, own: BaseFunction): BaseFunction {
  const compute = COMPUTED[String(name)];
  if (!compute) return own;
  return corrected(
    own,
    (calculate) =>
      (...values) =>
        compute(...values) ?? calculate(...values),
  );
}
