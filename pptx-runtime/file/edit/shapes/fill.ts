/** Edits the fills of shapes. */

import { resolveColorNode } from "../../../../ooxml/drawing/portable.ts";
import { findElement, ownChildXml, parseXml, sliceSpan } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { cleanupDeletedElementResources } from "../../document/index.ts";
import type { FillModel, OpenedPptx, SlideModel } from "../../model/index.ts";
import { type FillPatch, type GradientPatch, gradPathKind, imageFillXml, patchElementFill } from "../../patch/index.ts";
import { type ImageSource, imageFillModel, landImage } from "../image-source.ts";
import { findShapeTarget, type ShapeTarget } from "./shape-target.ts";

/** Sets a colour, a gradient or "none". With `groupId`, the id is that of a direct child of this group. */
export function setElementFill(
  opened: OpenedPptx,
  slide: SlideModel,
  elementId: string,
  fill: string | GradientPatch,
  { groupId }: { groupId?: string } = {},
): boolean {
  const target = findShapeTarget(slide, elementId, groupId);
  if (target) writeFill(opened, slide, target, fill, fillModel(fill));
  return target !== undefined;
}

/**
 * Sets a picture as the fill. Returns the path of the image part, or null if there is no such shape or the image can't
 * be used.
 */
export function setElementImageFill(
  opened: OpenedPptx,
  slide: SlideModel,
  elementId: string,
  source: ImageSource,
  { groupId, tile = false }: { groupId?: string; tile?: boolean } = {},
): string | null {
  const target = findShapeTarget(slide, elementId, groupId);
  const image = target && landImage(opened, slide, source);
  if (!target || !image) return null;
  const rawFillXml = imageFillXml(image.rid, tile, { rotWithShape: 1 });
  writeFill(opened, slide, target, { rawFillXml }, imageFillModel(image.mediaPath, tile));
  return image.mediaPath;
}

/**
 * Writes a fill. The rest of the slide is only searched if the old fill had a relationship, so that filling many shapes
 * is fast.
 */
function writeFill(
  opened: OpenedPptx,
  slide: SlideModel,
  target: ShapeTarget,
  patch: FillPatch,
  model: FillModel,
): void {
  let replacedXml = "";
  let writtenXml = "";
  target.rewrite((xml) => {
    replacedXml += xml;
    writtenXml = patchElementFill(xml, patch);
    return writtenXml;
  });
  target.shape.fill = model.type === "solid" ? { ...model, color: translucentColor(writtenXml) ?? model.color } : model;
  cleanupDeletedElementResources(opened, slide, replacedXml);
}

/**
 * The old colour, if it is transparent. A new colour without an alpha value keeps its transparency, which is only in
 * the XML.
 */
function translucentColor(shapeXml: string): string | undefined {
  const spPr = findElement(shapeXml, "p:spPr");
  const fill = spPr && ownChildXml(sliceSpan(shapeXml, spPr), ["a:solidFill"]);
  if (!fill || !findElement(fill, "a:alpha")) return undefined;
  return resolveColorNode(parseXml(fill).child("a:solidFill"), undefined);
}

function fillModel(fill: string | GradientPatch): FillModel {
  if (typeof fill === "string") return fill === "none" ? { type: "none" } : { type: "solid", color: fill };
  const path = gradPathKind(fill);
  const stops = fill.stops.map((stop) => ({ ...stop }));
  return compact({ type: "gradient", stops, angle: fill.angle, path, fillTo: path && fill.fillTo });
}
