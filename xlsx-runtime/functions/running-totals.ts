import {
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  NumberValueObject,
} from "@univerjs/engine-formula";
import { mended } from "./mended-functions.ts";
import { RangeMemory, type Row, readRows } from "./range-memory.ts";

/** SUM, with running totals as `SUM($B$2:B2)` down a column: each total by how many rows its range has. */
export function createSum(own: BaseFunction): BaseFunction {
  const memory = new RangeMemory<BaseValueObject[]>("running totals", () => []);

  function totalOf(range: BaseReferenceObject): BaseValueObject | undefined {
    const found = memory.of(range);
    if (!found) return undefined;
    const { known: totals, rows } = found;
    if (totals.length < rows) addRows(totals, readRows(range, totals.length));
    return totals[rows - 1];
  }

  const sum = mended(own, (calculate) => (...values) => {
    const summands = values.map((value) =>
      value instanceof BaseReferenceObject ? (totalOf(value) ?? value.toArrayValueObject()) : value,
    );
    return calculate(...summands);
  });
  sum.needsReferenceObject = true;
  return sum;
}

function addRows(totals: BaseValueObject[], rows: readonly Row[]): void {
  let total: BaseValueObject = totals.at(-1) ?? NumberValueObject.create(0);
  for (const row of rows) {
    for (const value of row ?? []) {
      if (total.isError()) break;
      if (value?.isError()) total = value;
      else if (value?.isNumber()) total = total.plus(value);
    }
    totals.push(total);
  }
}
