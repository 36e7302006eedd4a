/** Reads and sets the links of whole shapes, pictures and groups. */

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

/** Sets the link of a top-level element, or removes it with null. Returns the slide after it was read again. */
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

/** Replaces the element's own link. Those of its text and its children stay. */
function withOwnLink(xml: string, linkXml: string): string {
  return rewriteElement(xml, "p:cNvPr", (cNvPr) => {
    const unlinked = removeChildren(cNvPr, ["a:hlinkClick"]);
    return linkXml ? insertChildAfter(unlinked, [], linkXml) : unlinked;
  });
}

/** The first link in a top-level element: its own, or else one of its text or children. */
export function getElementLink(opened: OpenedPptx, slideIndex: number, elementId: string): LinkTarget | null {
  const slide = opened.deck.slides[slideIndex];
  const element = slide && elementById(slide, elementId);
  return slide && element ? resolveLinkInXml(opened, slide, element.anchor.originalXml) : null;
}

/** All links of a slide. A group's own link comes before those of its children. */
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

/** Tells whether a child is visible. The model of a group has no hidden children. */
function isVisible(childXml: string): boolean {
  return !xmlBoolean(attrOfFirst(childXml, "p:cNvPr", "hidden"));
}

/** Resolves the link in some XML. A link without a relationship is left out, such as a clip's "play". */
function resolveLinkInXml(opened: OpenedPptx, slide: SlideModel, xml: string): LinkTarget | null {
  const rId = findElements(xml, "a:hlinkClick")
    .map(({ start }) => getAttr(xml, "r:id", start) ?? "")
    .find(Boolean);
  return rId ? resolveLink(opened, slide, rId) : null;
}
