/** Reads image references (`a:blip`) for image fills and pictures. */

import {
  COLOR_ELEMENTS,
  type ColorContext,
  fractionAttr,
  hexToRgb,
  resolveColor,
  resolveColorElement,
} from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import type { ColorChange, Duotone, Luminance } from "../records/paint.ts";

/**
 * The relationship id of the embedded image: the raster one, or else its vector version. Undefined for a linked image.
 */
export function blipEmbedId(blip: XmlElement | undefined): string | undefined {
  return blip?.attr("r:embed") || svgEmbedId(blip);
}

function svgEmbedId(blip: XmlElement | undefined): string | undefined {
  const extensions = blip?.child("a:extLst")?.all("a:ext") ?? [];
  return extensions
    .flatMap((extension) => extension.children)
    .filter(({ name }) => name === "svgBlip" || name.endsWith(":svgBlip"))
    .map((svg) => svg.attr("r:embed"))
    .find(Boolean);
}

/** The image's opacity, if it is below 1. */
export function parseBlipAlpha(blip: XmlElement | undefined): number | undefined {
  const alpha = fractionAttr(blip?.child("a:alphaModFix"), "amt") ?? 1;
  return alpha < 1 ? Math.max(alpha, 0) : undefined;
}

export function parseLum(blip: XmlElement | undefined): Luminance | undefined {
  const threshold = fractionAttr(blip?.child("a:biLevel"), "thresh");
  // An image in black and white has full contrast, and its brightness determines the threshold between both.
  if (threshold !== undefined) return { bright: clamp(1 - 2 * threshold, -1, 1), contrast: 1 };
  const lum = blip?.child("a:lum");
  const bright = clamp(fractionAttr(lum, "bright") ?? 0, -1, 1);
  const contrast = clamp(fractionAttr(lum, "contrast") ?? 0, -1, 1);
  return bright === 0 && contrast === 0 ? undefined : { bright, contrast };
}

/**
 * Reads two colours for an image. If both are of the same kind, they keep their order in the file. Otherwise, the
 * darker one comes first.
 */
export function parseDuotone(blip: XmlElement | undefined, ctx: ColorContext): Duotone | undefined {
  const duotone = blip?.given("a:duotone");
  if (!duotone) return blip?.child("a:grayscl") || blip?.child("a:biLevel") ? ["#000000", "#FFFFFF"] : undefined;
  const [first, second] = COLOR_ELEMENTS.flatMap((kind) => duotone.all(kind)).flatMap((element) => {
    const color = resolveColorElement(element, ctx.theme, ctx.phClr);
    return color ? [{ kind: element.name, color }] : [];
  });
  if (!first || !second) return undefined;
  const swap = first.kind !== second.kind && luma(second.color) < luma(first.color);
  return swap ? [second.color, first.color] : [first.color, second.color];
}

function luma(color: string): number {
  const [r, g, b] = hexToRgb(color);
  return 0.299 * r + 0.587 * g + 0.114 * b;
}

export function parseClrChange(blip: XmlElement | undefined, ctx: ColorContext): ColorChange | undefined {
  const change = blip?.child("a:clrChange");
  const from = resolveColor(change?.child("a:clrFrom"), ctx);
  const to = resolveColor(change?.child("a:clrTo"), ctx);
  return from && to ? { from, to } : undefined;
}
