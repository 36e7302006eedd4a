/** Finds the background of a slide: its own, or else that of its layout, its master or the theme. */

import { resolveSchemeColor } from "../../../ooxml/drawing/portable.ts";
import { findElement, sliceSpan, tryParseXml } from "../../../ooxml/index.ts";
import { type FillModel, parseFill, referencedFill, type SlideParseContext, solid } from "../model/index.ts";

/** The fill of the `p:bg` in a slide, layout or master. Undefined if there is none, or it isn't supported. */
export function parseBackground(xml: string, ctx: SlideParseContext): FillModel | undefined {
  const span = findElement(xml, "p:bg");
  const background = span && tryParseXml(sliceSpan(xml, span))?.child("p:bg");
  const properties = background?.given("p:bgPr");
  if (properties) return parseFill(properties, ctx);

  const reference = background?.given("p:bgRef");
  return reference && referencedFill(reference, ctx);
}

export function inheritedBackground(ctx: SlideParseContext): FillModel | undefined {
  const backgroundOf = (xml: string | undefined, mediaRels = ctx.mediaRels) =>
    xml ? parseBackground(xml, { ...ctx, mediaRels }) : undefined;
  return (
    backgroundOf(ctx.layoutBg, ctx.layoutMediaRels) ??
    backgroundOf(ctx.masterBg, ctx.masterMediaRels) ??
    themeBackground(ctx)
  );
}

/** The theme's background colour. Undefined for white, which is the default. */
function themeBackground(ctx: SlideParseContext): FillModel | undefined {
  const color = resolveSchemeColor("bg1", ctx.theme);
  return color && color.toUpperCase() !== "#FFFFFF" ? solid(color) : undefined;
}
