/** Picking slides in the strip, as in any list. */
import { editor, goToSlide, select, selectedSlideIndices } from "../editor/index.ts";
import { chooseSlides } from "../whole-slides/index.ts";

export interface Modifiers {
  readonly shiftKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
}

/** The slide from which ranges start. If only one slide is selected, that is it. */
let anchorId: string | undefined;

export function showSlides(indices: readonly number[], current: number): void {
  const { slides } = editor.getState();
  goToSlide(current);
  select([]);
  chooseSlides(indices.flatMap((index) => slides[index] ?? []));
}

export function pickSlide(index: number, { shiftKey, ctrlKey, metaKey }: Modifiers = {}): void {
  const state = editor.getState();
  const selected = selectedSlideIndices(state);
  const kept = ctrlKey || metaKey ? selected : [];
  if (!shiftKey) anchorId = state.slides[index]?.slideId;
  else if (selected.length < 2) anchorId = state.slides[state.current]?.slideId;

  if (shiftKey) {
    const anchor = Math.max(
      0,
      state.slides.findIndex(({ slideId }) => slideId === anchorId),
    );
    const range = Array.from({ length: Math.abs(index - anchor) + 1 }, (_, step) => Math.min(index, anchor) + step);
    showSlides([...new Set([...kept, ...range])], index);
  } else if (kept.includes(index)) {
    const rest = kept.filter((other) => other !== index);
    showSlides(rest, rest.includes(state.current) ? state.current : (rest[0] ?? index));
  } else showSlides([...kept, index], index);
}
