/** VLOOKUP, MATCH and XLOOKUP, computed from the index of the searched column. */
import {
  ArrayValueObject,
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
  type IFunctionNames,
  NullValueObject,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { compareNumbers } from "../../numbers/index.ts";
import { correctExactSearch, corrected } from "../corrected-functions.ts";
import { WILDCARD, wildcards } from "../wildcards.ts";
import { asValue, type ColumnRange, columnOf, valueAt } from "./column-memory.ts";
import { countBefore } from "./rows.ts";

type Compute = (...values: FunctionVariantType[]) => BaseValueObject | undefined;

const NOT_FOUND = -1;
const notFound = () => ErrorValueObject.create(ErrorType.NA);

function single(value: FunctionVariantType | undefined): BaseValueObject | undefined {
  const read = value instanceof BaseReferenceObject ? value.toArrayValueObject() : value;
  if (!(read instanceof ArrayValueObject)) return read;
  return read.getRowCount() === 1 && read.getColumnCount() === 1
    ? (read.get(0, 0) ?? NullValueObject.create())
    : undefined;
}

/** The first row with an equal value. Undefined if the search is left to the engine. */
function rowOf(value: BaseValueObject, { cells, start, end }: ColumnRange, hasWildcards: boolean): number | undefined {
  const first = (rows: readonly number[]) => {
    const row = rows[countBefore(rows, start)] ?? end;
    return row < end ? row : NOT_FOUND;
  };
  if (value.isNumber() || value.isNull()) return first(cells.rowsOfNumber(Number(value.getValue())));
  if (!value.isString()) return undefined;
  const text = String(value.getValue());
  if (!hasWildcards || !WILDCARD.test(text)) return first(cells.rowsOfText(text));
  const search = wildcards(text, { isWhole: true });
  return first(cells.rowsOfTexts((one) => search(one) >= 0));
}

/** The last row with a number that isn't larger, in an ascending column. */
function rowUpTo(value: BaseValueObject, { cells, start, end }: ColumnRange): number | undefined {
  if (!value.isNumber()) return undefined;
  const number = Number(value.getValue());
  const rows = cells.rowsOfNumbers();
  let [low, high] = [countBefore(rows, start), countBefore(rows, end)];
  const first = low;
  while (low < high) {
    const middle = (low + high - 1) >>> 1;
    if (compareNumbers(cells.numberAt(rows[middle] ?? end), number) <= 0) low = middle + 1;
    else high = middle;
  }
  return low === first ? NOT_FOUND : rows[low - 1];
}

/** An argument that is left empty counts as FALSE, and a missing one as TRUE. */
function isApproximate(value: FunctionVariantType | undefined): boolean | undefined {
  const choice = value && single(value);
  if (!value) return true;
  return !choice || choice.isError() || choice.isString() ? undefined : Boolean(choice.getValue());
}

const vlookup: Compute = (value, table, columnNumber, approximate) => {
  const [wanted, place, isUpTo] = [single(value), single(columnNumber), isApproximate(approximate)];
  if (!(table instanceof BaseReferenceObject) || !wanted || isUpTo === undefined || !place?.isNumber())
    return undefined;
  const { startColumn, endColumn } = table.getRangePosition();
  const column = startColumn + Math.floor(Number(place.getValue())) - 1;
  const range = column >= startColumn && column <= endColumn ? columnOf(table) : undefined;
  const row = range && (isUpTo ? rowUpTo(wanted, range) : rowOf(wanted, range, true));
  return row === undefined ? undefined : row === NOT_FOUND ? notFound() : valueAt(table, row, column);
};

/** The order of a list, in the engine's numbers. */
const ASCENDING = 0;
const DESCENDING = 1;
/** Which value is found in place of a missing one, in the engine's numbers. */
const NEXT_SMALLER = 1;
const NEXT_LARGER = 2;

/**
 * Binary search in a sorted list. Other spreadsheets do the same, so unsorted lists give the results that people
 * expect: MATCH("*",A:A,-1) finds the last text. The engine would search the whole list for the nearest value.
 */
function matchByHalves(
  wanted: BaseValueObject,
  list: FunctionVariantType,
  order: typeof ASCENDING | typeof DESCENDING,
): BaseValueObject | undefined {
  const cells = asValue(list);
  if (!(cells instanceof ArrayValueObject) || wanted.isBoolean()) return undefined;
  if (cells.getRowCount() > 1 && cells.getColumnCount() > 1) return undefined;
  const placeOf = (one: BaseValueObject): BaseValueObject => {
    const place = one.isError()
      ? undefined
      : cells.binarySearch(one, order, order === ASCENDING ? NEXT_SMALLER : NEXT_LARGER);
    return one.isError() ? one : place === undefined ? notFound() : NumberValueObject.create(place + 1);
  };
  return wanted instanceof ArrayValueObject ? wanted.mapValue(placeOf) : placeOf(wanted);
}

const match: Compute = (value, list, kind) => {
  const direction = kind ? Math.sign(Number(single(kind)?.getValue())) : 1;
  const wanted = single(value);
  if (!value || !list) return undefined;
  if (wanted && list instanceof BaseReferenceObject) {
    const { startColumn, endColumn, startRow, endRow } = list.getRangePosition();
    const range = startColumn === endColumn && endRow > startRow ? columnOf(list) : undefined;
    const row =
      range && (direction === 0 ? rowOf(wanted, range, true) : direction === 1 ? rowUpTo(wanted, range) : undefined);
    if (row !== undefined) return row === NOT_FOUND ? notFound() : NumberValueObject.create(row - startRow + 1);
  }
  return direction === 0
    ? undefined
    : matchByHalves(wanted ?? asValue(value), list, direction === 1 ? ASCENDING : DESCENDING);
};

const xlookup: Compute = (value, list, results, otherwise, matchMode, searchMode) => {
  const isDefault = (mode: FunctionVariantType | undefined, byDefault: number) => {
    const choice = mode && single(mode);
    return !mode || choice?.isNull() === true || choice?.getValue() === byDefault;
  };
  const wanted = single(value);
  if (!wanted || !isDefault(matchMode, 0) || !isDefault(searchMode, 1)) return undefined;
  if (!(list instanceof BaseReferenceObject) || !(results instanceof BaseReferenceObject)) return undefined;
  const [from, to] = [list.getRangePosition(), results.getRangePosition()];
  const isColumn = from.startColumn === from.endColumn && to.startColumn === to.endColumn;
  const range = isColumn && from.endRow > from.startRow ? columnOf(list) : undefined;
  const isSameLength =
    to.endRow - to.startRow === from.endRow - from.startRow || columnOf(results)?.rowCount === range?.rowCount;
  const row = range && isSameLength ? rowOf(wanted, range, false) : undefined;
  if (row === undefined) return undefined;
  if (row !== NOT_FOUND) return valueAt(results, row - from.startRow + to.startRow, to.startColumn);
  const instead = otherwise && single(otherwise);
  if (otherwise && !instead) return undefined;
  return instead && !instead.isNull() ? instead : notFound();
};

const COMPUTED: Readonly<Record<string, Compute>> = { VLOOKUP: vlookup, MATCH: match, XLOOKUP: xlookup };

export const LOOKUP_FUNCTIONS = Object.keys(COMPUTED);

/**
 * Computes a lookup from column indexes. Other searches, and those for arrays of values, use the engine's own function.
 */
export function speedUpLookup(name: IFunctionNames, own: BaseFunction): BaseFunction {
  const compute = COMPUTED[String(name)];
  if (!compute) return own;
  const exact = String(name) === "XLOOKUP" ? correctExactSearch(4)(own) : own;
  const lookup = corrected(exact, (calculate) => (...values) => {
    // This includes a deleted range, for which the engine would return the value that XLOOKUP gives if nothing is
    // found.
    const failed = values.slice(0, 3).find((value) => value instanceof ErrorValueObject);
    return failed ?? compute(...values) ?? calculate(...values.map(asValue));
  });
  lookup.needsReferenceObject = true;
  return lookup;
}
