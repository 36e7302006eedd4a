/** Writes slides into the package and reads them again, as is necessary after changes of their structure. */
import type { OpenedPptx, PassthroughElement, SlideElement, SlideModel } from "../model/index.ts";
import { parseSlideFromArchive } from "../slides/index.ts";
import { patchSlideXml } from "./slide-text.ts";

/**
 * Replaces a slide by one that is read from its current XML. Its elements keep their ids, and no edits are pending. If
 * the parser fails, an error is thrown; the part has been written then, and the deck still has the old slide.
 */
export function materializeSlide(opened: OpenedPptx, slideIndex: number): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  opened.archive.writeText(slide.path, patchSlideXml(slide));
  const fresh = parseSlideFromArchive(opened.archive, slide.path);
  if (!fresh) return null;
  keepIds(slide.elements, fresh.elements);
  opened.deck.slides[slideIndex] = fresh;
  return fresh;
}

/**
 * Restores the ids of elements that were read again. If several elements have the same durable id, later edits of the
 * transaction can only find them by these.
 */
function keepIds(known: readonly SlideElement[], fresh: readonly SlideElement[]): void {
  if (known.length !== fresh.length) return;
  for (const [index, element] of fresh.entries()) {
    const before = known[index];
    if (before?.type !== element.type || isRaw(before)) continue;
    element.id = before.id;
    if (before.type === "group" && element.type === "group") keepIds(before.children, element.children);
  }
}

/** A top-level element with its pending edits, as it would be read from the file. The slide isn't changed. */
export function reparseElement(opened: OpenedPptx, slide: SlideModel, element: SlideElement): SlideElement | undefined {
  return parseSlideFromArchive(opened.archive, slide.path, patchSlideXml({ ...slide, elements: [element] }))
    ?.elements[0];
}

/**
 * Adds the XML of top-level elements in front of all others. Returns the new slide record and the ids of the new
 * elements.
 */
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

/** Like `appendRawElements`, for a single element. Also null if its XML isn't read as one element. */
export function appendRawElement(opened: OpenedPptx, slideIndex: number, xml: string): RereadElement | null {
  const appended = appendRawElements(opened, slideIndex, [xml]);
  const elementId = appended?.elementIds.at(-1);
  return appended && elementId ? { slide: appended.slide, elementId } : null;
}

/** The temporary ids of elements that have only been added as XML. */
const RAW_ID = "rawnew_";

function isRaw({ id }: SlideElement): boolean {
  return id.startsWith(RAW_ID);
}

/** A temporary element for XML, until the slide is read again. */
function rawElement(xml: string, spIndex: number): PassthroughElement {
  return {
    id: RAW_ID + spIndex,
    type: "passthrough",
    kind: "unknown",
    anchor: { spIndex, originalXml: xml, range: [0, 0] },
    transform: { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false },
  };
}
