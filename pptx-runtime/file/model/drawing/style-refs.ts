/**
 * Reads style references. Each refers to an entry in one of the theme's style lists, counted from 1, and has the colour
 * for the entry's "phClr".
 */
import { resolveColor } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { GlowModel, ShadowModel } from "../records/effects.ts";
import type { FillModel, StrokeModel } from "../records/paint.ts";
import { parseGlow, parseShadow } from "./effects.ts";
import { parseFill, solid } from "./fill.ts";
import { line, parseStroke } from "./stroke.ts";

/** The offset for background fill styles. Fill references with a higher index refer to these. */
const BACKGROUND_STYLES_OFFSET = 1000;

/** The theme's fill for an `a:fillRef` or `p:bgRef`. If there is none, this is the colour of the reference. */
export function referencedFill(ref: XmlElement, ctx: SlideParseContext): FillModel | undefined {
  return themeFill(ref.int("idx") ?? 0, resolveColor(ref, ctx), ctx);
}

/** Like `referencedFill`, for an index and a colour. */
export function themeFill(index: number, phClr: string | undefined, ctx: SlideParseContext): FillModel | undefined {
  const style =
    index > BACKGROUND_STYLES_OFFSET
      ? ctx.theme?.bgFillStyles?.[index - BACKGROUND_STYLES_OFFSET - 1]
      : ctx.theme?.fillStyles?.[index - 1];
  const fill = parseFill(style, { ...ctx, phClr, mediaRels: ctx.themeMediaRels ?? ctx.mediaRels });
  return fill ?? (phClr ? solid(phClr) : undefined);
}

export function styleRefFill(shape: XmlElement, ctx: SlideParseContext): FillModel | undefined {
  const reference = activeReference(shape, "a:fillRef");
  return reference && referencedFill(reference.element, ctx);
}

/**
 * The line for the style of a `p:sp` or `p:cxnSp`. If the theme has none, this is a plain line in the colour of the
 * reference.
 */
export function styleRefStroke(shape: XmlElement, ctx: SlideParseContext): StrokeModel | undefined {
  const reference = activeReference(shape, "a:lnRef");
  if (!reference) return undefined;
  const phClr = resolveColor(reference.element, ctx);
  const stroke = parseStroke(ctx.theme?.lnStyles?.[reference.index - 1], { ...ctx, phClr });
  return stroke ?? (phClr ? line(phClr) : undefined);
}

interface ShapeEffects {
  shadow?: ShadowModel;
  glow?: GlowModel;
}

/**
 * The shadow and the glow. A list of effects in the shape or its placeholder replaces the theme's effects, and an empty
 * one switches them off.
 */
export function shadowAndGlow(
  shape: XmlElement,
  ctx: SlideParseContext,
  spPr: XmlElement | undefined = shape.child("p:spPr"),
): ShapeEffects {
  if (!spPr?.child("a:effectLst")) return styleRefEffects(shape, ctx);
  return { shadow: parseShadow(spPr, ctx), glow: parseGlow(spPr, ctx) };
}

function styleRefEffects(shape: XmlElement, ctx: SlideParseContext): ShapeEffects {
  const reference = activeReference(shape, "a:effectRef");
  if (!reference) return {};
  const style = ctx.theme?.effectStyles?.[reference.index - 1]?.child("a:effectStyle");
  const colors = { theme: ctx.theme, phClr: resolveColor(reference.element, ctx) };
  return { shadow: parseShadow(style, colors), glow: parseGlow(style, colors) };
}

function activeReference(shape: XmlElement, name: string): { element: XmlElement; index: number } | undefined {
  const element = shape.child("p:style")?.child(name);
  const index = element?.int("idx") ?? 0;
  return element && index > 0 ? { element, index } : undefined;
}
