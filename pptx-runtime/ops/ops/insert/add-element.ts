/** Adds a text box, a preset shape, a line or a freeform. */
import { z } from "zod";
import {
  type CustomGeometryModel,
  contrastRatio,
  luminance,
  PRESET_SHAPE_NAMES,
  resolveSchemeColor,
} from "../../../../ooxml/drawing/portable.ts";
import { compact, isRecord } from "../../../../shared/index.ts";
import {
  addElement,
  copyElementData,
  type EmuRect,
  elementCNvPrId,
  ensureRunLinkRels,
  type GroupElement,
  groupChildDurableIds,
  HAIRLINE_EMU,
  LINE_KINDS,
  type OpenedPptx,
  type ParagraphModel,
  pasteElements,
  type SlideElement,
  type SlideModel,
  type StrokePatch,
  setElementFill,
  setElementTextBodyProps,
  slideInheritanceCtx,
  strokePatchToModel,
} from "../../../file/index.ts";
import {
  emuRect,
  FOUR_SIDES,
  isFiniteNumber,
  optionalText,
  readCustomGeometry,
  readField,
  readText,
} from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpContext, type OpRecord, targetOf } from "../../op.ts";
import { resolveElement, resolveSlide } from "../../targets.ts";
import { BODY_PATCH } from "../appearance.ts";
import { GRADIENT, STROKE } from "../paint.ts";
import { rereadText } from "../reread.ts";
import { NEW_PARAGRAPHS } from "./new-paragraphs.ts";

export const ELEMENT_KINDS: ReadonlySet<string> = new Set([
  "textbox",
  "freeform",
  ...LINE_KINDS.keys(),
  ...PRESET_SHAPE_NAMES,
]);

/** The minimum contrast between text and fill. With less, the text is hard to read. */
const MIN_TEXT_CONTRAST = 3;

/** The text body's properties, in the names of the builder or of `setTextBodyProps`. */
const BODY_PROPERTIES = BODY_PATCH.extend({
  wrap: z.union([z.enum(["square", "none"]), z.boolean().transform((wraps) => (wraps ? "square" : "none"))]),
  anchor: z.enum(["t", "ctr", "b"]),
  insetsEmu: FOUR_SIDES,
})
  .partial()
  .nullish();

/** The element of the slide that the new one copies. */
function originalOf(op: OpRecord, ctx: OpContext): SlideElement | undefined {
  const { slide } = targetOf(op);
  return op.copyOf === undefined ? undefined : resolveElement(ctx, { op: op.op, target: { slide, el: op.copyOf } }).el;
}

/** Copies an element to another position. Returns the id of the copy. */
function copied(original: SlideElement, index: number, { x, y }: EmuRect, op: OpRecord, ctx: OpContext): string[] {
  const slide = ctx.opened.deck.slides[index];
  const from = original.transform?.offset ?? { x, y };
  const items = slide ? [copyElementData(ctx.opened, slide, original)] : [];
  const pasted = pasteElements(ctx.opened, index, items, { dx: x - from.x, dy: y - from.y });
  if (!pasted) throw refusal(op, "the element could not be copied");
  const copy = pasted.slide.elements.find(({ id }) => id === pasted.elementIds[0]);
  if (original.type === "group" && copy?.type === "group") nameMembers(op, original, copy, ctx);
  return pasted.elementIds;
}

/**
 * Lets later ops of the transaction refer to the members of a copied group by the group's `clientRef`, "/" and the id of
 * the original member.
 */
function nameMembers({ clientRef }: OpRecord, original: GroupElement, copy: GroupElement, ctx: OpContext): void {
  if (typeof clientRef !== "string") return;
  const [durableIdOf, copiedIdOf] = [original, copy].map(groupChildDurableIds);
  for (const [at, child] of original.children.entries()) {
    const member = copy.children[at];
    const id = member && (copiedIdOf?.(member) ?? member.id);
    const names = [child.id, durableIdOf?.(child), elementCNvPrId(child)];
    if (id) for (const name of names) if (name) ctx.clientRefs.set(`${clientRef}/${name}`, id);
  }
}

/**
 * Adds an element. The builder creates a plain one, to which a gradient, the line's style and further text settings are
 * then applied.
 */
export const addElementOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate: (op, ctx) => ({ ...resolveSlide(ctx, op), ...readElement(op), original: originalOf(op, ctx) }),
  apply({ index, slide, spec, gradient, bodyPatch, original }, ctx, op) {
    const { opened } = ctx;
    if (original) return { created: copied(original, index, spec.offset, op, ctx) };
    const isLine = LINE_KINDS.has(spec.kind);
    if (!isLine) ensureRunLinkRels(opened, index, spec.paragraphs ?? []);
    const { fillColor, paragraphs } = spec;
    const color = fillColor && paragraphs && legibleColor(opened, slide, fillColor);
    const element = addElement(slide, color ? { ...spec, paragraphs: colored(paragraphs, color) } : spec);
    if (gradient && !isLine) setElementFill(opened, slide, element.id, gradient);
    if (Object.keys(bodyPatch).length > 0) setElementTextBodyProps(slide, element.id, bodyPatch);
    if (spec.stroke && isStyled(spec.stroke)) {
      element.stroke = { ...element.stroke, ...strokePatchToModel(spec.stroke) };
      element.dirtyStroke = true;
    }
    if (!isLine) rereadText(opened, slide, element);
    return { created: [element.id] };
  },
});

/** A readable colour for text without one, if the deck's default isn't readable on this fill. */
function legibleColor({ archive }: OpenedPptx, slide: SlideModel, fill: string): string | undefined {
  const { theme } = slideInheritanceCtx(archive, slide.path);
  const ground = luminance(fill);
  const [inherited, ...others] = ["tx1", "bg1"].flatMap((slot) => (theme && resolveSchemeColor(slot, theme)) ?? []);
  const isLegible = (color: string) => contrastRatio(color, ground ?? 1) >= MIN_TEXT_CONTRAST;
  if (ground === undefined || !inherited || isLegible(inherited)) return undefined;
  return [...others, "#000000", "#FFFFFF"].find(isLegible);
}

function colored(paragraphs: readonly ParagraphModel[], color: string): ParagraphModel[] {
  return paragraphs.map((paragraph) => ({ ...paragraph, runs: paragraph.runs.map((run) => ({ color, ...run })) }));
}

function readElement(op: OpRecord) {
  const offset = emuRect(op, "offset");
  const kind = readText(op, "kind", '"kind": "textbox" or a preset geometry name');
  const customGeometry = readFreeform(op);
  if (!ELEMENT_KINDS.has(kind))
    throw refusal(op, `kind "${kind}" is neither "textbox" nor a preset geometry name (rect, roundRect, ellipse, …)`);
  const stroke = readStroke(op);
  const paragraphs = readField(op, "paragraphs", NEW_PARAGRAPHS.optional());
  const { vert, autofit, insets, ...bodyPr } = readField(op, "bodyPr", BODY_PROPERTIES) ?? {};
  return {
    spec: compact({ kind, offset, customGeometry, stroke, fillColor: optionalText(op.fill), paragraphs, bodyPr }),
    gradient: isRecord(op.fill) && "stops" in op.fill ? readField(op, "fill", GRADIENT) : undefined,
    bodyPatch: compact({ vert, autofit, insets }),
  };
}

function readFreeform(op: OpRecord): CustomGeometryModel | undefined {
  if (op.kind === "freeform") return readCustomGeometry(op);
  if (op.customGeometry === undefined) return undefined;
  throw new GuidedError('customGeometry requires kind:"freeform".');
}

function readStroke(op: OpRecord): StrokePatch | undefined {
  if (op.stroke === undefined) return undefined;
  const sent = isRecord(op.stroke) ? op.stroke : { color: op.stroke };
  if (typeof sent.color !== "string")
    throw needs(
      op,
      '"stroke": "#RRGGBB" for a hairline outline, or {color:"#RRGGBB",widthEmu:<width>} to set the width too',
    );
  const widthEmu = isFiniteNumber(sent.widthEmu) ? Math.max(0, sent.widthEmu) : HAIRLINE_EMU;
  return readField({ ...op, stroke: { ...sent, widthEmu } }, "stroke", STROKE) ?? undefined;
}

function isStyled({ dash, cap, join, compound, gradient }: StrokePatch): boolean {
  return Boolean(dash || cap || join || compound || gradient);
}
