/** Structural edits end by writing the slide into the package and reading it again. */
import type { OpenedPptx, PassthroughElement, SlideElement, SlideModel } from "../model/index.ts";
import { parseSlideFromArchive } from "../slides/index.ts";
import { patchSlideXml } from "./slide-text.ts";

/**
 * Replaces a slide by one read from its current text: no flags, and new elements under new `id`s, while durable ids
 * stay. Text that the parser rejects throws, and leaves the part written and the old slide in the deck.
 */
export function materializeSlide(opened: OpenedPptx, slideIndex: number): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  opened.archive.writeText(slide.path, patchSlideXml(slide));
  const fresh = parseSlideFromArchive(opened.archive, slide.path);
  if (!fresh) return null;
  opened.deck.slides[slideIndex] = fresh;
  return fresh;
}

/** A top-level element as opening the file would find it, with its pending edits. The slide keeps its own record. */
export function reparseElement(opened: OpenedPptx, slide: SlideModel, element: SlideElement): SlideElement | undefined {
  return parseSlideFromArchive(opened.archive, slide.path, patchSlideXml({ ...slide, elements: [element] }))
    ?.elements[0];
}

/** Adds the XML of top-level elements in front of all others, and gives the fresh slide and the new elements' ids. */
export function appendRawElements(
  opened: OpenedPptx,
  slideIndex: number,
  xmls: readonly string[],
): { slide: SlideModel; elementIds: string[] } | null {
  const stale = opened.deck.slides[slideIndex];
  if (!stale || xmls.length === 0) return null;
  const count = stale.elements.length;
  stale.elements.push(...xmls.map((xml, index) => rawElement(xml, count + index)));
  stale.structureDirty = true;
  const slide = materializeSlide(opened, slideIndex);
  return slide && { slide, elementIds: slide.elements.slice(count).map((element) => element.id) };
}

/** A slide as it was read again after an edit, and the id that the added or edited element has in it. */
export interface RereadElement {
  readonly slide: SlideModel;
  readonly elementId: string;
}

/** `appendRawElements` for one element; null too when its XML doesn't read as one. */
export function appendRawElement(opened: OpenedPptx, slideIndex: number, xml: string): RereadElement | null {
  const appended = appendRawElements(opened, slideIndex, [xml]);
  const elementId = appended?.elementIds.at(-1);
  return appended && elementId ? { slide: appended.slide, elementId } : null;
}

/** Carries XML until the slide is read again. */
function rawElement(xml: string, spIndex: number): PassthroughElement {
  return {
    id: `rawnew_${spIndex}`,
    type: "passthrough",
    kind: "unknown",
    anchor: { spIndex, originalXml: xml, range: [0, 0] },
    transform: { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false },
  };
}
