/** Writes pending edits into an element's XML. The dirty flags tell which there are. */

import { nextTag } from "../../../ooxml/index.ts";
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
import { rewriteAlternatives } from "./alternate-content.ts";
import { modelStrokeToPatch } from "./stroke-patch.ts";

export const DIRTY_FLAGS = ["dirty", "dirtyTransform", "dirtyFill", "dirtyStroke", "dirtySrcRect", "dirtyPPr"] as const;

const PAINTED_TAGS = ["p:sp", "p:cxnSp", "p:pic"];

export function elementIsDirty(element: SlideElement): boolean {
  return DIRTY_FLAGS.some((flag) => element[flag]);
}

/**
 * The XML of an element with its pending edits. Only a new creation id is stored. The flags stay set, so this can be
 * called repeatedly.
 */
export function patchedElementXml(element: SlideElement): string {
  if (!elementIsDirty(element)) return element.anchor.originalXml;
  ensureCreationId(element);
  const source = element.anchor.originalXml;
  return rewriteAlternatives(source, (xml) => applyPendingEdits(element, xml)) ?? source;
}

function applyPendingEdits(element: SlideElement, source: string): string {
  const xml = element.dirtyTransform ? patchElementXfrm(element, source) : source;
  // An alternative may be a frame, ink or a group, which have no fill, line or text of their own.
  return PAINTED_TAGS.includes(nextTag(xml, 0)?.name ?? "") ? applyContentEdits(element, xml) : xml;
}

function applyContentEdits(element: SlideElement, source: string): string {
  const isShape = element.type === "text" || element.type === "shape";
  let xml = source;
  if (isShape && element.dirty) xml = patchTextElementXml(element, xml);
  if (isShape && element.dirtyPPr && element.text)
    xml = patchElementPPr(element, xml, element.dirtyPPr) ?? rebuildTxBody(element, xml);
  const fill = isShape && element.dirtyFill && modelFillToPatch(element.fill);
  if (fill) xml = patchElementFill(xml, fill);
  if ((isShape || element.type === "picture") && element.dirtyStroke)
    xml = patchElementStroke(xml, element.stroke ? modelStrokeToPatch(element.stroke) : null);
  if (element.type === "picture" && element.dirtySrcRect) xml = patchPictureSrcRect(xml, element.srcRect ?? null);
  return xml;
}

/**
 * Writes the pending edits into the element's XML and then applies `rewrite`, for edits that change the XML directly.
 * Returns false if `rewrite` returns null, in which case all edits stay pending. For alternate content, `rewrite` is
 * called for each alternative.
 */
export function foldElement(
  slide: SlideModel,
  element: SlideElement,
  rewrite: (xml: string) => string | null | undefined,
): boolean {
  const xml = rewriteAlternatives(patchedElementXml(element), (alternative) => rewrite(alternative) ?? null);
  if (xml === null) return false;
  element.anchor.originalXml = xml;
  element.dirty = false;
  element.dirtyTransform = false;
  element.dirtyFill = false;
  element.dirtyStroke = false;
  delete element.dirtyPPr;
  slide.structureDirty = true;
  return true;
}

/** Converts a fill for writing. Image and pattern fills are never written from the model. */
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
