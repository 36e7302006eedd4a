/** Gives a table a preset or custom look, or formats its cells directly. */
import { z } from "zod";
import { rootSpan, sliceSpan, tryParseXml } from "../../../../ooxml/index.ts";
import { isRecord } from "../../../../shared/index.ts";
import {
  type CompiledTableStyle,
  compileTableStyle,
  TABLE_STYLE_PRESETS,
  type TableStyleEdit,
} from "../../../file/index.ts";
import { readField } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { rereadElement } from "../reread.ts";
import { resolveTable } from "./resolve-table.ts";
import { PRESET_NAMES, type Restyling, restyleTable, restylingFor } from "./table-look.ts";

/** Markup that is written as it was sent. It must be well-formed, and consist of this single element. */
function markup(name: string) {
  const isThatElement = (xml: string) => {
    const root = tryParseXml(xml)?.children[0]?.name === name ? rootSpan(xml) : undefined;
    return root !== undefined && sliceSpan(xml, root) === xml.trim();
  };
  return z.string().refine(isThatElement, `expected one well-formed ${name} element`);
}

const STYLE_EDIT: z.ZodType<TableStyleEdit> = z
  .object({
    tblPrXml: markup("a:tblPr"),
    firstRow: z.boolean(),
    bandRow: z.boolean(),
    shadingColor: z.string(),
    textColor: z.string(),
    bold: z.boolean(),
    borderPreset: z.enum(["all", "outer", "none"]).nullable(),
    borderColor: z.string().nullable(),
    borderWidthEmu: z.number().nullable(),
    clearDirectFormatting: z.boolean(),
    cells: z.array(z.object({ row: z.number(), col: z.number() })),
  })
  .partial();

const STYLE_PART = z.object({ styleId: z.string(), styleDefXml: markup("a:tblStyle") }).nullish();

export const setTableStyleOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate: (op, ctx) => ({ ...resolveTable(ctx, op), restyling: readRestyling(op) }),
  apply({ restyling, ...target }, { opened }, op) {
    const { slide, el } = target;
    if (!restyleTable(opened, slide, el.id, restyling)) throw refusal(op, `table "${el.id}" rejected the style edit`);
    return { after: { elementId: rereadElement(opened, target).id } };
  },
});

function readRestyling(op: OpRecord): Restyling {
  const { style, styleName, edit } = op;
  if (styleName !== undefined && typeof styleName !== "string")
    throw refusal(op, '"styleName" must be a preset name string');
  if (style !== undefined) {
    const look = compileTableStyle(style);
    if (styleName === undefined && edit === undefined) return replacing(look);
    throw new GuidedError('op "setTableStyle" accepts style, styleName, or edit.');
  }
  if (styleName !== undefined) {
    const preset = TABLE_STYLE_PRESETS.get(styleName);
    if (preset) return replacing(preset);
    throw refusal(op, `unknown styleName "${styleName}" (${PRESET_NAMES})`);
  }
  if (!isRecord(edit)) throw needs(op, `"styleName" (a preset: ${PRESET_NAMES}) or "edit": a TableStyleEdit object`);
  return { edit: readField(op, "edit", STYLE_EDIT), ...readField(op, "stylePart", STYLE_PART) };
}

/** A look for a table with texts, whose colours and weights would hide those of the look. */
function replacing(look: CompiledTableStyle): Restyling {
  const { edit, ...definition } = restylingFor(look);
  return { ...definition, edit: { ...edit, clearOwnTextFormats: true } };
}
