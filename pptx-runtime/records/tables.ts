/** The common fields of methods and ops that edit tables. */
import { z } from "zod";
import { MIB } from "../../shared/index.ts";
import { boundedString, color, flag, list, nonNegative, nonNegativeInteger, positive, record } from "./scalars.ts";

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

const region = record({ fill: color, text: color, bold: flag.optional() });

/** A table's look with fixed colours. */
export const tableStyle = record({
  header: region,
  band: color.nullish(),
  body: record({ fill: color, text: color }).partial().optional(),
  firstCol: region.optional(),
  totalRow: region.optional(),
  border: record({
    color,
    width: positive.optional(),
    mode: z.enum(["horizontal", "all", "outer", "none"]),
  }).optional(),
});

// biome-ignore format: a list of names
export const tablePreset = z.enum([
  "none", "lightGrid", "zebraBlue", "zebraGray", "headerDarkBlue", "headerOrange", "noBorder", "fullBorder",
]);

export const tableStyleEdit = record({
  ...tableLook.shape,
  tblPrXml: boundedString(4 * MIB),
  textColor: color,
  bold: flag,
  borderWidthEmu: nonNegative.nullable(),
  borderPreset: z.enum(["all", "outer", "none"]).nullable(),
  clearDirectFormatting: flag,
}).partial();
