/**
 * UNIQUE. The engine treats the texts "007" and "7" as equal, and long card numbers that differ only in their last
 * digits. It treats "a" and "A" as different.
 */
import type { Nullable } from "@univerjs/core";
import {
  ArrayValueObject,
  type BaseFunction,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
} from "@univerjs/engine-formula";
import { seenNumber } from "../numbers/index.ts";

type Cell = Nullable<BaseValueObject>;
type Lines = readonly (readonly Cell[])[];

function keyOf(value: Cell): unknown {
  if (!value || value.isNull()) return null;
  if (value.isNumber()) return seenNumber(Number(value.getValue()));
  return value.isString() ? String(value.getValue()).toLowerCase() : [value.getValue()];
}

/** The distinct rows. With `isOnce`, only those that occur once. */
function distinct(lines: Lines, isOnce: boolean): Lines {
  const keys = lines.map((line) => JSON.stringify(line.map(keyOf)));
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  const firsts = new Map(keys.map((key, at) => [key, at] as const).reverse());
  return lines.filter((_, at) => (isOnce ? counts.get(keys[at] ?? "") === 1 : firsts.get(keys[at] ?? "") === at));
}

export function correctDistinct(own: BaseFunction): BaseFunction {
  const copy: BaseFunction = Object.create(own);
  Reflect.set(copy, "_getResult", (array: ArrayValueObject, byColumn: number, isOnce: number): BaseValueObject => {
    const lines = distinct((byColumn ? array.transpose() : array).getArrayValue(), Boolean(isOnce));
    if (lines.length === 0) return ErrorValueObject.create(ErrorType.CALC);
    const found = ArrayValueObject.create({
      calculateValueList: lines.map((line) => [...line]),
      rowCount: lines.length,
      columnCount: lines[0]?.length ?? 0,
      unitId: "",
      sheetId: "",
      row: -1,
      column: -1,
    });
    return byColumn ? found.transpose() : found;
  });
  return copy;
}
