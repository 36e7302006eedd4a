/** A new text box, preset shape, line or freeform. */
import { z } from "zod";
import { compact, EMU_PER_PX, isRecord } from "../../../../../shared/index.ts";
import {
  addElement,
  type CustomGeometryModel,
  type NewElementSpec,
  type NewStroke,
} from "../../../../pptx-engine/index.ts";
import { emuRect, isFiniteNumber, isNonEmptyText, optionalText, readCustomGeometry, readField } from "../../fields.ts";
import { GuidedError, needs } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { resolveSlide } from "../../targets.ts";
import { NEW_PARAGRAPHS } from "./new-paragraphs.ts";

/**
 * One pixel in EMU, the outline width used when a stroke names a colour but no finite width.
 */
const HAIRLINE_EMU = EMU_PER_PX;

/**
 * Each property may be left out, and null is accepted for the whole object; readElement turns that
 * null into undefined.
 */
const BODY_PROPERTIES = z
  .object({
    wrap: z.enum(["square", "none"]),
    anchor: z.enum(["t", "ctr", "b"]),
    insetsEmu: z.object({ l: z.number(), t: z.number(), r: z.number(), b: z.number() }),
  })
  .partial()
  .nullish();

export const addElementOp = defineOp({
  name: "addElement",
  scope: "slide",
  // The slide and the whole spec are read here, so a malformed op throws before apply adds
  // anything to the slide.
  validate: (op, ctx) => ({ slide: resolveSlide(ctx, op).slide, spec: readElement(op) }),
  apply: ({ slide, spec }) => ({ created: [addElement(slide, spec).id] }),
});

function readElement(op: OpRecord): NewElementSpec {
  const offset = emuRect(op, "offset");
  if (!isNonEmptyText(op.kind)) throw needs(op, '"kind": "textbox" or a preset geometry name');
  return compact({
    kind: op.kind,
    offset,
    customGeometry: readFreeform(op),
    stroke: readStroke(op),
    fillColor: optionalText(op.fill),
    paragraphs: readField(op, "paragraphs", NEW_PARAGRAPHS.optional()),
    bodyPr: readField(op, "bodyPr", BODY_PROPERTIES) ?? undefined,
  });
}

/**
 * On any other kind, a customGeometry that is present, even as null, is refused rather than
 * dropped silently.
 */
function readFreeform(op: OpRecord): CustomGeometryModel | undefined {
  if (op.kind === "freeform") return readCustomGeometry(op);
  if (op.customGeometry === undefined) return undefined;
  throw new GuidedError('customGeometry requires kind:"freeform".');
}

function readStroke(op: OpRecord): NewStroke | undefined {
  const { stroke } = op;
  if (stroke === undefined) return undefined;
  // A bare value is taken as the colour: "#FF0000" becomes {color:"#FF0000"} and gets the hairline
  // width. A null stroke, or an object without a text colour, ends in the error below; a widthEmu
  // that is not a finite number falls back to the hairline instead.
  const { color, widthEmu } = isRecord(stroke) ? stroke : { color: stroke, widthEmu: undefined };
  if (typeof color === "string") return { color, widthEmu: isFiniteNumber(widthEmu) ? widthEmu : HAIRLINE_EMU };
  throw needs(
    op,
    '"stroke": "#RRGGBB" for a hairline outline, or {color:"#RRGGBB",widthEmu:<width>} to set the width too',
  );
}
