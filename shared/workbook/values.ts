/** Basic schemas for the records of workbooks. Records refuse unknown keys, and coordinates count from zero. */
import { z } from "zod";

export const FORMULA_MAX_ROW = 1_048_575;
export const FORMULA_MAX_COLUMN = 16_383;
export const MAX_CELL_TEXT = 32_767;

export const integer = (min: number, max = Number.MAX_SAFE_INTEGER) => z.int().min(min).max(max);
export const textUpTo = (max: number) => z.string().max(max);
export const filledText = (max: number) => z.string().min(1).max(max);
export const listUpTo = <Item extends z.ZodType>(max: number, item: Item) => z.array(item).max(max);
export const filledList = <Item extends z.ZodType>(max: number, item: Item) => listUpTo(max, item).min(1);

export const count = integer(0);
export const rowIndex = integer(0, FORMULA_MAX_ROW);
export const columnIndex = integer(0, FORMULA_MAX_COLUMN);
export const nonEmpty = z.string().min(1);
export const optionalText = z.string().optional();
export const optionalFlag = z.boolean().optional();
export const optionalNumber = z.number().optional();
export const uuid = z.string().regex(/^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i);
export const digest = z.string().regex(/^[0-9a-f]{64}$/);
/** The path of a part in the package. Not every program uses the usual folders. */
export const partPath = z.string().regex(/^[A-Za-z0-9._/-]+\.xml$/);
export const hexColorSchema = z.string().regex(/^#[0-9a-fA-F]{6}$/);

export const cellAreaSchema = z.strictObject({ startRow: count, startColumn: count, endRow: count, endColumn: count });
export type CellArea = z.infer<typeof cellAreaSchema>;

export const gridAreaSchema = z.strictObject({
  startRow: rowIndex,
  startColumn: columnIndex,
  endRow: rowIndex,
  endColumn: columnIndex,
});

export const cellScalarSchema = z.union([z.string(), z.number(), z.boolean(), z.null()]);
export type CellScalar = z.infer<typeof cellScalarSchema>;

export const fontFlags = { bold: z.boolean(), italic: z.boolean(), underline: z.boolean(), strikethrough: z.boolean() };

export const richRunSchema = z.strictObject({
  text: z.string(),
  ...fontFlags,
  color: optionalText,
  size: z.number().positive().optional(),
  family: optionalText,
  vertAlign: z.enum(["subscript", "superscript"]).optional(),
});
export type RichRun = z.infer<typeof richRunSchema>;

/** Returns the validated value. The message of the error is only `refusal`. */
export function parseOrRefuse<Schema extends z.ZodType>(
  schema: Schema,
  input: unknown,
  refusal: string,
): z.output<Schema> {
  const result = schema.safeParse(input);
  if (!result.success) throw new Error(refusal, { cause: result.error });
  return result.data;
}
