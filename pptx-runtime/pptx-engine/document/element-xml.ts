/** An element's XML is its source XML with the edits that its dirty flags announce applied. */
import { compact } from "../../../shared/index.ts";
import { ensureCreationId, type FillModel, type SlideElement, type SlideModel } from "../model/index.ts";
import {
  type FillPatch,
  patchElementFill,
  patchElementPPr,
  patchElementStroke,
  patchElementXfrm,
  patchPictureSrcRect,
  patchTextElementXml,
  rebuildTxBody,
} from "../patch/index.ts";
import { modelStrokeToPatch } from "./stroke-patch.ts";

export const DIRTY_FLAGS = ["dirty", "dirtyTransform", "dirtyFill", "dirtyStroke", "dirtySrcRect", "dirtyPPr"] as const;

export function elementIsDirty(element: SlideElement): boolean {
  return DIRTY_FLAGS.some((flag) => element[flag]);
}

/** Stores nothing but a dirty element's creation id and leaves the flags set, so it can run any number of times. */
export function patchedElementXml(element: SlideElement): string {
  if (!elementIsDirty(element)) return element.anchor.originalXml;
  ensureCreationId(element);
  const isShape = element.type === "text" || element.type === "shape";
  let xml = element.anchor.originalXml;
  if (isShape && element.dirty) xml = patchTextElementXml(element, xml);
  if (isShape && element.dirtyPPr && element.text)
    xml = patchElementPPr(element, xml, element.dirtyPPr) ?? rebuildTxBody(element, xml);
  if (element.dirtyTransform) xml = patchElementXfrm(element, xml);
  const fill = isShape && element.dirtyFill && modelFillToPatch(element.fill);
  if (fill) xml = patchElementFill(xml, fill);
  if ((isShape || element.type === "picture") && element.dirtyStroke)
    xml = patchElementStroke(xml, element.stroke ? modelStrokeToPatch(element.stroke) : null);
  if (element.type === "picture" && element.dirtySrcRect) xml = patchPictureSrcRect(xml, element.srcRect ?? null);
  return xml;
}

/**
 * For edits that rewrite XML themselves: applies the element's pending edits, then `rewrite`, and makes the result its
 * source XML. When `rewrite` refuses, with null, the result is false and all stays pending.
 */
export function foldElement(
  slide: SlideModel,
  element: SlideElement,
  rewrite: (xml: string) => string | null | undefined,
): boolean {
  const xml = rewrite(patchedElementXml(element));
  if (xml === null || xml === undefined) return false;
  element.anchor.originalXml = xml;
  element.dirty = false;
  element.dirtyTransform = false;
  element.dirtyFill = false;
  element.dirtyStroke = false;
  delete element.dirtyPPr;
  slide.structureDirty = true;
  return true;
}

/** Image and pattern fills are never written from the model. */
function modelFillToPatch(fill: FillModel | undefined): FillPatch | undefined {
  switch (fill?.type) {
    case "solid":
      return fill.color;
    case "none":
      return "none";
    case "gradient":
      return compact({ stops: fill.stops, angle: fill.angle, path: fill.path, fillTo: fill.path && fill.fillTo });
    default:
      return undefined;
  }
}
