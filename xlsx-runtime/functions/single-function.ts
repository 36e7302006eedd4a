import {
  BaseFunction,
  BaseReferenceObject,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
} from "@univerjs/engine-formula";
import { firstValue } from "./values.ts";

/** What formulas mean by @A1:A9: of a column the cell in the formula's row, and of a row that in its column. */
export class SingleFunction extends BaseFunction {
  override needsReferenceObject = true;
  override minParams = 1;
  override maxParams = 1;

  override calculate(value: FunctionVariantType): FunctionVariantType {
    if (!(value instanceof BaseReferenceObject)) return firstValue(value);
    const { startRow, endRow, startColumn, endColumn } = value.getRangePosition();
    const row = startRow === endRow ? startRow : this.row;
    const column = startColumn === endColumn ? startColumn : this.column;
    const isInside = row >= startRow && row <= endRow && column >= startColumn && column <= endColumn;
    const isArea = startRow !== endRow && startColumn !== endColumn;
    if (!isInside || isArea) return ErrorValueObject.create(ErrorType.VALUE);
    return this.createReferenceObject(value, { startRow: row, endRow: row, startColumn: column, endColumn: column });
  }
}
