/** Moves and removes a slide's top-level elements. No element's record is changed, since revisions share them. */

import { nextTag } from "../../../ooxml/index.ts";
import type { OpenedPptx, SlideElement, SlideModel } from "../model/index.ts";
import { removeShapeTimingXml, shapeIdsIn, timedShapeIds } from "../patch/index.ts";
import { cleanupDeletedElementResources } from "./slide-resources.ts";
import { currentSlideXml } from "./slide-text.ts";

export type ZOrderMove = "front" | "back" | "forward" | "backward";

/** Changes the order. Returns false if there is no such element, or it is at that end already. */
export function reorderElement(slide: SlideModel, elementId: string, dir: ZOrderMove): boolean {
  const { elements } = slide;
  const from = elements.findIndex((element) => element.id === elementId);
  const to = { front: elements.length - 1, back: 0, forward: from + 1, backward: from - 1 }[dir];
  if (from < 0 || to === from || !elements[to]) return false;
  elements.splice(to, 0, ...elements.splice(from, 1));
  slide.structureDirty = true;
  return true;
}

/**
 * Removes an element with its animations, and with the relationships and parts that only it used. Children of groups
 * aren't found.
 */
export function deleteElement(opened: OpenedPptx, slide: SlideModel, elementId: string): boolean {
  const removed = takeElement(slide, elementId);
  if (removed) releaseElement(opened, slide, removed.anchor.originalXml);
  return removed !== undefined;
}

/** Removes everything that belonged to a removed element: its animations, relationships and parts. */
export function releaseElement(opened: OpenedPptx, slide: SlideModel, removedXml: string): void {
  const { bodySuffix } = slide;
  const orphans = orphanedTargets(slide, removedXml);
  if (orphans.size > 0) {
    slide.bodySuffix = removeShapeTimingXml(bodySuffix, orphans);
    slide.structureDirty = true;
  }
  // The sound of an effect is also a relationship.
  cleanupDeletedElementResources(opened, slide, orphans.size > 0 ? removedXml + bodySuffix : removedXml);
}

/**
 * The ids of animated shapes that were removed with this XML. The children of a dissolved group still exist, and aren't
 * included.
 */
function orphanedTargets(slide: SlideModel, removedXml: string): Set<string> {
  const timed = new Set(timedShapeIds(slide.bodySuffix));
  const orphans = new Set(shapeIdsIn(removedXml).filter((id) => timed.has(id)));
  if (orphans.size > 0) for (const id of shapeIdsIn(currentSlideXml(slide))) orphans.delete(id);
  return orphans;
}

/** Removes an element from the slide without changing the package, for example when it becomes part of a group. */
export function takeElement(slide: SlideModel, elementId: string): SlideElement | undefined {
  const index = slide.elements.findIndex((element) => element.id === elementId);
  if (index < 0) return undefined;
  const [element] = slide.elements.splice(index, 1);
  const gap = element?.anchor.gapAfter;
  // The text after the element can have content that isn't in the model, such as ink, and that has to stay.
  if (gap && nextTag(gap, 0)) insertGap(slide, index, gap);
  slide.structureDirty = true;
  return element;
}

function insertGap(slide: SlideModel, index: number, gap: string): void {
  const previous = slide.elements[index - 1];
  if (!previous) {
    slide.bodyPrefix += gap;
    return;
  }
  const gapAfter = (previous.anchor.gapAfter ?? "") + gap;
  slide.elements[index - 1] = { ...previous, anchor: { ...previous.anchor, gapAfter } };
}
