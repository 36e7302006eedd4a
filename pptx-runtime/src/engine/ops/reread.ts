import { materializeSlide, type OpenedPptx, type SlideElement } from "../../../pptx-engine/index.ts";
import type { ElementTarget } from "../targets.ts";

/** Reads the slide again, so that its model shows an edit made in the XML, and gives the element under its new id. */
export function rereadElement(opened: OpenedPptx, { index, slide, el }: ElementTarget): SlideElement {
  const position = slide.elements.indexOf(el);
  return materializeSlide(opened, index)?.elements[position] ?? el;
}
