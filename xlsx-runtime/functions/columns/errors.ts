import { ErrorType, ErrorValueObject } from "@univerjs/engine-formula";
import type { ColumnCells } from "./column-cells.ts";

const TYPES = Object.values(ErrorType);

export function errorAt(cells: ColumnCells, row: number): ErrorValueObject {
  const text = cells.textAt(row).toUpperCase();
  return ErrorValueObject.create(TYPES.find((type) => type === text) ?? ErrorType.VALUE);
}
