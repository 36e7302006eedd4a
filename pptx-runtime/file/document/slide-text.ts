/** Joins the XML of edited slides from their elements. Edits are only in the model until they are committed. */
import type { OpenedPptx, SlideElement, SlideModel } from "../model/index.ts";
import { isUnread } from "../slides/index.ts";
import { DIRTY_FLAGS, elementIsDirty, patchedElementXml } from "./element-xml.ts";

export function slideIsDirty(slide: SlideModel): boolean {
  return Boolean(slide.structureDirty) || (!isUnread(slide) && slide.elements.some(elementIsDirty));
}

/** The slide's current XML. Everything without pending edits is exactly as it was read. */
export function patchSlideXml(slide: SlideModel): string {
  return joinSlide(slide, patchedElementXml);
}

/** The XML with which a part would be saved, even if it isn't a slide. Empty if the part is missing. */
export function partXml({ deck, archive }: OpenedPptx, path: string): string {
  const slide = deck.slides.find((one) => one.path === path);
  return slide ? patchSlideXml(slide) : (archive.readText(path) ?? "");
}

/** The slide's XML without the pending edits of its elements. */
export function currentSlideXml(slide: SlideModel): string {
  return joinSlide(slide, (element) => element.anchor.originalXml);
}

/** Writes all slides with edits into the archive. No edits are pending afterwards. */
export function commitSaved(opened: OpenedPptx): void {
  for (const slide of opened.deck.slides) {
    if (!slideIsDirty(slide)) continue;
    commitSlideModel(slide);
    opened.archive.writeText(slide.path, slide.originalXml);
  }
}

function commitSlideModel(slide: SlideModel): void {
  // Writing an element can create random ids. So each is written only once, since the model and the archive must have
  // the same XML.
  const patched = slide.elements.map((element) => ({ element, xml: patchedElementXml(element) }));
  for (const { element, xml } of patched) {
    if (xml !== element.anchor.originalXml) element.anchor = { ...element.anchor, originalXml: xml };
    for (const flag of DIRTY_FLAGS) if (flag in element) delete element[flag];
  }
  slide.originalXml = currentSlideXml(slide);
  delete slide.structureDirty;
}

function joinSlide(slide: SlideModel, elementXml: (element: SlideElement) => string): string {
  const spans = slide.elements.map((element) => elementXml(element) + (element.anchor.gapAfter ?? ""));
  return slide.bodyPrefix + spans.join("") + slide.bodySuffix;
}
