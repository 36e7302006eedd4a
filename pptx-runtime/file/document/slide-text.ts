/** An edited slide lives in its model until it is committed; its text is joined from the spans it was cut into. */
import type { OpenedPptx, SlideElement, SlideModel } from "../model/index.ts";
import { isUnread } from "../slides/index.ts";
import { DIRTY_FLAGS, elementIsDirty, patchedElementXml } from "./element-xml.ts";

export function slideIsDirty(slide: SlideModel): boolean {
  return Boolean(slide.structureDirty) || (!isUnread(slide) && slide.elements.some(elementIsDirty));
}

/** The slide's current text: what no edit flagged is exactly as it was read. */
export function patchSlideXml(slide: SlideModel): string {
  return joinSlide(slide, patchedElementXml);
}

/** The text that a part would be saved with, be it a slide's or another's; "" for one that is missing. */
export function partXml({ deck, archive }: OpenedPptx, path: string): string {
  const slide = deck.slides.find((one) => one.path === path);
  return slide ? patchSlideXml(slide) : (archive.readText(path) ?? "");
}

/** The slide's text from its elements' source XML, without the edits that are pending on them. */
export function currentSlideXml(slide: SlideModel): string {
  return joinSlide(slide, (element) => element.anchor.originalXml);
}

/** Writes every dirty slide into the archive and makes it clean. */
export function commitSaved(opened: OpenedPptx): void {
  for (const slide of opened.deck.slides) {
    if (!slideIsDirty(slide)) continue;
    commitSlideModel(slide);
    opened.archive.writeText(slide.path, slide.originalXml);
  }
}

function commitSlideModel(slide: SlideModel): void {
  // Patchers make up identifiers, so each element is patched once: the model and the archive must hold the same text.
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
