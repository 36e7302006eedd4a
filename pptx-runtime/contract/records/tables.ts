/** The common fields of methods and ops that edit tables. */
import { z } from "zod";
import { color, flag, list, nonNegativeInteger, record } from "./scalars.ts";

const lineCount = z.int().min(1).max(10_000);

export const tableSize = { rows: lineCount, cols: lineCount };
export const cellAddress = { row: nonNegativeInteger, col: nonNegativeInteger };
export const mergeEdit = { kind: z.enum(["merge-right", "merge-down", "split"]), ...cellAddress };

export const structureEdit = {
  kind: z.enum(["insert-row", "delete-row", "insert-col", "delete-col"]),
  index: nonNegativeInteger,
  before: flag.optional(),
};

export const tableLook = record({
  firstRow: flag,
  bandRow: flag,
  shadingColor: color.nullable(),
  borderColor: color.nullable(),
  /** The cells to edit. All cells if it is undefined. */
  cells: list(record(cellAddress)),
}).partial();
