/**
 * The common parts of all new top-level elements: a shape id, non-visual properties, a frame and a position on the
 * slide.
 */

import { xmlTag } from "../../../../ooxml/index.ts";
import type { ElementBase, EmuRect, SlideElement, SlideModel } from "../../model/index.ts";
import { creationIdXml } from "../../xml/index.ts";

const SHAPE_ID = /<p:cNvPr\b(?:[^>"']|"[^"]*"|'[^']*')*?\sid\s*=\s*["'](\d+)["']/g;

let insertCounter = 1;

/** All `p:cNvPr` ids in some XML, including those of group children. */
export function shapeIdsIn(xml: string): string[] {
  return Array.from(xml.matchAll(SHAPE_ID), ([, id = ""]) => id);
}

/**
 * The `p:cNvPr` id for a new element. Ids of removed elements aren't used again until the slide is read again, since
 * connectors may still refer to them.
 */
export function nextCNvPrId(slide: SlideModel): number {
  let highest = 1;
  for (const xml of [slide.originalXml, ...slide.elements.map((element) => element.anchor.originalXml)]) {
    for (const id of shapeIdsIn(xml)) highest = Math.max(highest, Number(id));
  }
  return highest + 1;
}

/** The `p:cNvPr` of a new element, including a creation id. */
export function newCNvPrXml(id: number, name: string, descr?: string): string {
  return xmlTag("p:cNvPr", { id, name, descr: descr || undefined }, creationIdXml());
}

/** The id, anchor and transform of an element that is about to be appended to `slide`. */
export function newElementBase(slide: SlideModel, idPrefix: string, xml: string, offset: EmuRect): ElementBase {
  return {
    id: `${idPrefix}_${(insertCounter++).toString(36)}_${Date.now().toString(36)}`,
    anchor: { spIndex: slide.elements.length, originalXml: xml, range: [0, 0] },
    transform: { offset: { ...offset }, rot: 0, flipH: false, flipV: false },
  };
}

/** Adds an element in front of all others. The records of other elements don't change, since revisions share them. */
export function appendElement<T extends SlideElement>(slide: SlideModel, element: T): T {
  slide.elements.push(element);
  slide.structureDirty = true;
  return element;
}
