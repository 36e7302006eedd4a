/** The small values of an agent's operations. Unlike the file's records they count rows from 1, and name cells as A1. */
import { z } from "zod";
import { columnOfLabel, readsAsCell } from "../addresses.ts";
import { sheetNameSchema } from "../edits.ts";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW, filledText, hexColorSchema, integer, nonEmpty } from "../values.ts";

export const MAX_GRID_ROWS = FORMULA_MAX_ROW + 1;
export const MAX_GRID_COLUMNS = FORMULA_MAX_COLUMN + 1;

const ADDRESS = /^([A-Z]{1,3})([1-9][0-9]{0,6})$/;
const RANGE = /^[A-Z]{1,3}[1-9][0-9]{0,6}(:[A-Z]{1,3}[1-9][0-9]{0,6})?$/;

function positionOf(address: string): { row: number; column: number } | undefined {
  const [, letters, digits] = ADDRESS.exec(address) ?? [];
  return letters && digits ? { row: Number(digits), column: columnOfLabel(letters) + 1 } : undefined;
}

/** Texts that aren't addresses are accepted here, since they are refused later with a better message. */
export function withinGrid(address: string): boolean {
  const position = positionOf(address);
  return !position || (position.row <= MAX_GRID_ROWS && position.column <= MAX_GRID_COLUMNS);
}

/** Infinite for a range whose corners are reversed. */
export function rangeCellCount(range: string): number {
  const [first = "", last = first] = range.split(":");
  const [start, end] = [positionOf(first), positionOf(last)];
  if (!start || !end) throw new Error("invalid range");
  if (end.row < start.row || end.column < start.column) return Number.POSITIVE_INFINITY;
  return (end.row - start.row + 1) * (end.column - start.column + 1);
}

export const cellAddressSchema = z
  .string()
  .regex(ADDRESS)
  .refine(withinGrid, "Address is outside the worksheet grid (XFD1048576)");

/** Ranges and addresses for reading. They only need the right form, and can be outside the grid. */
export const readRangeSchema = z.string().trim().regex(RANGE, { error: "invalid range", abort: true });
export const readAddressSchema = z
  .string()
  .trim()
  .toUpperCase()
  .regex(ADDRESS, "expected a single cell address like A1");

export const cellRangeSchema = z
  .string()
  .regex(RANGE)
  .refine((range) => range.split(":").every(withinGrid), "Range is outside the worksheet grid (XFD1048576)");

export const columnLabelSchema = z
  .string()
  .regex(/^[A-Z]{1,3}$/)
  .refine((label) => columnOfLabel(label) <= FORMULA_MAX_COLUMN, "Column is outside the worksheet grid (XFD)");

export const formulaSchema = z.string().startsWith("=").max(8192);
export const plannedSheetNameSchema = z.string().trim().pipe(sheetNameSchema);
/** What tables and defined names may be called. */
export const objectNameSchema = z
  .string()
  .regex(/^[\p{L}_\\][\p{L}\p{N}_.\\]{0,254}$/u)
  .refine((name) => !readsAsCell(name), "Formulas would read this name as a cell: add an underscore, as in Q3_");

export const sheetId = nonEmpty;
export const rowNumber = integer(1, 9_999_999);
/** How many, one when it is left out. */
export const countUpTo = (max: number) => integer(1, max).default(1);

const flag = z.boolean().nullable();
const color = hexColorSchema.nullable();

export const formatPatchSchema = z
  .strictObject({
    bold: flag,
    italic: flag,
    underline: flag,
    strikethrough: flag,
    fontFamily: filledText(128).nullable(),
    fontSize: z.number().min(1).max(409).nullable(),
    fontColor: color,
    fillColor: color,
    numberFormat: filledText(255).nullable(),
    horizontalAlign: z.enum(["left", "center", "right"]).nullable(),
    verticalAlign: z.enum(["top", "center", "bottom"]).nullable(),
    wrapText: flag,
    textRotation: z
      .union([integer(-90, 90), z.literal("vertical")])
      .nullable()
      .describe("Degrees counter-clockwise, or letters stacked from top to bottom."),
    indent: integer(0, 250).nullable(),
    border: z.strictObject({
      type: z.enum(["all", "top", "bottom", "left", "right", "none"]),
      color: hexColorSchema.optional(),
    }),
  })
  .partial()
  .refine((patch) => Object.keys(patch).length > 0, "format must set at least one property")
  .describe("Only what changes. null clears a property.");
export type FormatPatch = z.infer<typeof formatPatchSchema>;

export function operation<const Name extends string, Shape extends z.ZodRawShape>(name: Name, shape: Shape) {
  return z.strictObject({ op: z.literal(name), ...shape });
}
