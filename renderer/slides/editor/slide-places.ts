/** Finds slides for the document, which knows them by the places that they have on this page at that moment. */
import { editor } from "./store.ts";

/** The present place of a slide. It is -1 if the slide is gone. */
export function placeOf(slideId: string | undefined): number {
  return editor.getState().slides.findIndex((slide) => slide.slideId === slideId);
}

/** Asks the document about a slide. Undefined if the slide is gone. */
export async function askSlide<Answer>(
  slideId: string | undefined,
  ask: (slideIndex: number) => Promise<Answer>,
): Promise<Answer | undefined> {
  const slideIndex = placeOf(slideId);
  return slideIndex < 0 ? undefined : ask(slideIndex);
}
