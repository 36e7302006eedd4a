import { materializeSlide, type OpenedPptx, type SlideElement, type SlideModel } from "../../../pptx-engine/index.ts";

/** Reads the slide again, so that its model shows an edit made in the XML, and gives the id that the element then has. */
export function rereadElementId(
  opened: OpenedPptx,
  { index, slide, el }: { index: number; slide: SlideModel; el: SlideElement },
): string {
  const position = slide.elements.indexOf(el);
  return materializeSlide(opened, index)?.elements[position]?.id ?? el.id;
}
