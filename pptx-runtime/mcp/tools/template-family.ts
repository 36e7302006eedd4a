/** A master with its theme and layouts, as an agent describes it. Lengths and font sizes are pixels. */
import { z } from "zod";
import { TEMPLATE_SLOT_TYPES } from "../../file/index.ts";
import { colorSchema } from "../framework/tool.ts";

const SCHEME_COLORS = [
  "dk1",
  "lt1",
  "dk2",
  "lt2",
  "accent1",
  "accent2",
  "accent3",
  "accent4",
  "accent5",
  "accent6",
  "hlink",
  "folHlink",
] as const;

const name = z.string().min(1).max(256);
const color = z.string().regex(/^#[0-9a-fA-F]{6}([0-9a-fA-F]{2})?$/);
const offset = z.strictObject({ x: z.number(), y: z.number(), cx: z.number().positive(), cy: z.number().positive() });

const run = z.strictObject({
  text: z.string().max(100_000),
  fontSize: z.number().positive().optional(),
  fontFamily: name.optional(),
  eaFont: name.optional(),
  color: color.optional(),
  bold: z.boolean().optional(),
  italic: z.boolean().optional(),
});

const paragraphs = z
  .array(z.strictObject({ runs: z.array(run).max(1000), align: z.enum(["left", "center", "right"]).optional() }))
  .max(1000)
  .optional();

const element = z.strictObject({
  kind: z
    .string()
    .regex(/^[a-zA-Z0-9]{1,80}$/)
    .describe('"textbox", "freeform" or a preset shape such as "rect".'),
  offset,
  fillColor: color.optional(),
  stroke: z.strictObject({ color, width: z.number().min(0) }).optional(),
  paragraphs,
  customGeometry: z.strictObject({ path: z.string().min(1).max(100_000) }).optional(),
});

const elements = z.array(element).max(500).optional().describe("Fixed decoration.");

const slot = z.strictObject({
  name,
  type: z.enum(TEMPLATE_SLOT_TYPES),
  idx: z.string().regex(/^\d{1,10}$/),
  offset,
  paragraphs,
});

const slots = z
  .array(slot)
  .max(100)
  .refine(
    (all) => new Set(all.map(({ idx }) => idx)).size === all.length,
    "Slot idx values must be unique within a layout",
  )
  .describe("The layout's placeholders, each with an idx of its own.");

export const templateFamilySchema = z.strictObject({
  name,
  theme: z.strictObject({
    name,
    colors: z.partialRecord(z.enum(SCHEME_COLORS), colorSchema),
    majorFont: name.optional(),
    minorFont: name.optional(),
  }),
  elements,
  layouts: z.array(z.strictObject({ name, elements, slots })).min(1).max(100),
});
