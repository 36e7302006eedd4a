/** Converts between slides and their indexes on this page, by which requests refer to them. */
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { editor } from "./store.ts";

/** The place of a slide, at present or in an earlier list. It is -1 if the slide isn't there. */
export function placeOf(
  slideId: string | undefined,
  slides: readonly RenderSlide[] = editor.getState().slides,
): number {
  return slides.findIndex((slide) => slide.slideId === slideId);
}

/** Asks the document about a slide. Undefined if the slide is gone. */
export async function askSlide<Answer>(
  slideId: string | undefined,
  ask: (slideIndex: number) => Promise<Answer>,
): Promise<Answer | undefined> {
  const slideIndex = placeOf(slideId);
  return slideIndex < 0 ? undefined : ask(slideIndex);
}
