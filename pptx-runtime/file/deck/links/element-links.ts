/** Links that make a whole shape, picture or group clickable. */

import {
  attrOfFirst,
  findElement,
  findElements,
  getAttr,
  insertChildAfter,
  ownChildXml,
  removeChildren,
  rewriteElement,
  xmlBoolean,
} from "../../../../ooxml/index.ts";
import { cleanupSupersededSlideResources, foldElement, materializeSlide, patchSlideXml } from "../../document/index.ts";
import { elementById, type OpenedPptx, type SlideElement, type SlideModel } from "../../model/index.ts";
import { hlinkXml } from "../../patch/index.ts";
import { sliceGroupChildXmls } from "../../slides/index.ts";
import { addLinkRelationship, type LinkTarget, resolveLink } from "./link-target.ts";

export interface ElementLink {
  elementId: string;
  target: LinkTarget;
}

/** Sets a top-level element's link or, with null, clears it, and gives the slide read again. */
export function setElementLink(
  opened: OpenedPptx,
  slideIndex: number,
  elementId: string,
  target: LinkTarget | null,
): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  const element = slide && elementById(slide, elementId);
  if (!slide || !element) return null;
  const previousXml = patchSlideXml(slide);
  const relink = (xml: string) => {
    if (!target) return withOwnLink(xml, "");
    const reference = findElement(xml, "p:cNvPr") && addLinkRelationship(opened, slide, target);
    return reference && withOwnLink(xml, hlinkXml(reference));
  };
  if (!foldElement(slide, element, relink)) return null;
  cleanupSupersededSlideResources(opened, slide, previousXml, patchSlideXml(slide));
  return materializeSlide(opened, slideIndex);
}

/** The links of the element's text and children stay. */
function withOwnLink(xml: string, linkXml: string): string {
  return rewriteElement(xml, "p:cNvPr", (cNvPr) => {
    const unlinked = removeChildren(cNvPr, ["a:hlinkClick"]);
    return linkXml ? insertChildAfter(unlinked, [], linkXml) : unlinked;
  });
}

/** The first link anywhere in a top-level element: its own, else one of its text or children. */
export function getElementLink(opened: OpenedPptx, slideIndex: number, elementId: string): LinkTarget | null {
  const slide = opened.deck.slides[slideIndex];
  const element = slide && elementById(slide, elementId);
  return slide && element ? resolveLinkInXml(opened, slide, element.anchor.originalXml) : null;
}

/** A group's own link comes before those of its children. */
export function getSlideLinks(opened: OpenedPptx, slideIndex: number): ElementLink[] {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return [];
  const linksOf = (element: SlideElement, xml: string): ElementLink[] => {
    const isGroup = element.type === "group";
    const target = resolveLinkInXml(opened, slide, isGroup ? (ownChildXml(xml, ["p:nvGrpSpPr"]) ?? "") : xml);
    const own = target ? [{ elementId: element.id, target }] : [];
    if (!isGroup) return own;
    const childXmls = sliceGroupChildXmls(xml).filter(isVisible);
    return [...own, ...element.children.flatMap((child, index) => linksOf(child, childXmls[index] ?? ""))];
  };
  return slide.elements.flatMap((element) => linksOf(element, element.anchor.originalXml));
}

/** A group's model leaves its hidden children out. */
function isVisible(childXml: string): boolean {
  return !xmlBoolean(attrOfFirst(childXml, "p:cNvPr", "hidden"));
}

/** A link that is only an action, a clip's "play" for one, has no relationship and is passed over. */
function resolveLinkInXml(opened: OpenedPptx, slide: SlideModel, xml: string): LinkTarget | null {
  const rId = findElements(xml, "a:hlinkClick")
    .map(({ start }) => getAttr(xml, "r:id", start) ?? "")
    .find(Boolean);
  return rId ? resolveLink(opened, slide, rId) : null;
}
