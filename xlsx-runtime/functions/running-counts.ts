import type { Nullable } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { mended } from "./mended-functions.ts";
import { RangeMemory, readRows } from "./range-memory.ts";

type Key = string | number;

interface Places {
  /** How many rows were read. */
  rows: number;
  /** The rows with each value, in their order, and more than once where several of a row's cells have it. */
  readonly byValue: Map<Key, number[]>;
}

/** Comparisons, patterns, errors and truth values are left to the engine. */
const SPECIAL = /^$|^[=<>#]|[*?~]|^(?:true|false)$/i;

/** COUNTIF, with running counts as `COUNTIF($A$2:A2,A2)`, which tell the first of equal entries from the others. */
export function createCountIf(own: BaseFunction): BaseFunction {
  const memory = new RangeMemory<Places>("running counts", () => ({ rows: 0, byValue: new Map() }));

  function countOf(range: BaseReferenceObject, key: Key): number | undefined {
    const found = memory.of(range);
    if (!found) return undefined;
    const { known: places, rows } = found;
    if (places.rows < rows) addRows(places, range);
    const all = places.byValue.get(key) ?? [];
    return countBelow(all, rows);
  }

  return mended(own, (calculate) => (range, criterion, ...others) => {
    const key = range instanceof BaseReferenceObject && criterion ? keyOf(singleValue(criterion)) : undefined;
    const isPlain = key !== undefined && !SPECIAL.test(String(key));
    const count = isPlain && range instanceof BaseReferenceObject ? countOf(range, key) : undefined;
    return count === undefined ? calculate(range, criterion, ...others) : NumberValueObject.create(count);
  });
}

function addRows(places: Places, range: BaseReferenceObject): void {
  for (const row of readRows(range, places.rows)) {
    for (const value of row ?? []) {
      const key = keyOf(value);
      if (key === undefined) continue;
      const known = places.byValue.get(key);
      if (known) known.push(places.rows);
      else places.byValue.set(key, [places.rows]);
    }
    places.rows++;
  }
}

/** Of an ascending list. */
function countBelow(rows: readonly number[], end: number): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if ((rows[middle] ?? end) < end) low = middle + 1;
    else high = middle;
  }
  return low;
}

function singleValue(criterion: BaseValueObject): Nullable<BaseValueObject> {
  const value = criterion instanceof BaseReferenceObject ? criterion.toArrayValueObject() : criterion;
  if (!(value instanceof ArrayValueObject)) return value;
  return value.getRowCount() === 1 && value.getColumnCount() === 1 ? value.get(0, 0) : undefined;
}

/** Equal for all that counts as equal: numbers and texts that read as such, and texts in other letters. */
function keyOf(value: Nullable<BaseValueObject>): Key | undefined {
  if (value?.isNumber()) return Number(value.getValue());
  if (!value?.isString()) return undefined;
  const number = value.convertToNumberObjectValue();
  return number.isNumber() ? Number(number.getValue()) : String(value.getValue()).toLowerCase();
}
