/** Reads a `p:pic`: an image in a shape, or the poster frame of a video or a sound. Its `p:style` has no effect. */

import { fractionSides, parseCustGeom, type Sides, statedAttr } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { parseAvLst } from "../drawing/adjust-values.ts";
import { blipEmbedId, parseBlipAlpha, parseClrChange, parseDuotone, parseLum } from "../drawing/blip.ts";
import { parseGlow, parseReflection, parseScene3D, parseShadow } from "../drawing/effects.ts";
import { parseFill } from "../drawing/fill.ts";
import { parseStroke } from "../drawing/stroke.ts";
import { parseXfrm } from "../drawing/transform.ts";
import { uid } from "../element-identity.ts";
import { resolvePlaceholderTransform } from "../placeholders/inheritance.ts";
import { type OuterLook, outerLook } from "../placeholders/outer-look.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { ElementAnchor, PictureElement, PictureMedia } from "../records/elements.ts";
import type { ElementTransform } from "../records/geometry.ts";

export function parsePicture(node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): PictureElement {
  const spPr = node.child("p:spPr");
  const cNvPr = node.at("p:nvPicPr", "p:cNvPr");
  const nvPr = node.at("p:nvPicPr", "p:nvPr");
  const ph = nvPr?.child("p:ph");
  const blip = node.at("p:blipFill", "a:blip");
  const relId = blipEmbedId(blip);
  const transform = pictureTransform(spPr, ph, ctx);
  const look = outerLook(spPr, ph && { type: ph.attr("type"), idx: ph.attr("idx") }, ctx);
  return compact<PictureElement>({
    id: uid("pic"),
    type: "picture",
    anchor,
    transform,
    name: cNvPr?.attr("name"),
    descr: cNvPr?.attr("descr") || undefined,
    mediaRef: (relId && ctx.mediaRels?.get(relId)) ?? "",
    srcRect: parseSrcRect(node.at("p:blipFill", "a:srcRect")),
    ...presetOf(look),
    customGeometry: parseCustGeom(look.custom, transform.offset.cx, transform.offset.cy),
    scene3d: parseScene3D(spPr, ctx),
    opacity: parseBlipAlpha(blip),
    softEdge: statedAttr(look.effects?.at("a:effectLst", "a:softEdge"), "rad"),
    media: parseMedia(nvPr, ctx),
    fill: parseFill(spPr, ctx),
    duotone: parseDuotone(blip, ctx),
    clrChange: parseClrChange(blip, ctx),
    lum: parseLum(blip),
    stroke: parseStroke(look.line, ctx) ?? undefined,
    shadow: parseShadow(look.effects, ctx),
    glow: parseGlow(look.effects, ctx),
    reflection: parseReflection(look.effects),
  });
}

function parseSrcRect(srcRect: XmlElement | undefined): Sides | undefined {
  const crop = srcRect && fractionSides(srcRect);
  return crop && (crop.l || crop.t || crop.r || crop.b) ? crop : undefined;
}

function pictureTransform(
  spPr: XmlElement | undefined,
  ph: XmlElement | undefined,
  ctx: SlideParseContext,
): ElementTransform {
  const xfrm = spPr?.given("a:xfrm");
  const inherited =
    ph && !xfrm
      ? resolvePlaceholderTransform(ctx.layoutPlaceholders, ctx.masterPlaceholders, ph.attr("type"), ph.attr("idx"))
      : undefined;
  return inherited ?? parseXfrm(xfrm);
}

/** The preset of a picture's outline. Undefined for a rectangle, which is the default. */
function presetOf({ preset }: OuterLook): Pick<PictureElement, "presetGeometry" | "adjust"> {
  const prst = preset?.attr("prst");
  return prst && prst !== "rect" ? { presetGeometry: prst, adjust: parseAvLst(preset?.child("a:avLst")) } : {};
}

function parseMedia(nvPr: XmlElement | undefined, ctx: SlideParseContext): PictureMedia | undefined {
  const video = nvPr?.child("a:videoFile");
  const link = video ?? nvPr?.child("a:audioFile");
  if (!link) return undefined;
  const relId = link.attr("r:link");
  return { kind: video ? "video" : "audio", ...(relId && ctx.avRels?.get(relId)) };
}
