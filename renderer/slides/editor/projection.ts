/** Draws edits before they are sent, so that people see them at once. */
import type { DirectMutationAck, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { applySlide } from "./deck.ts";
import { finishCommand } from "./edits.ts";
import { tracker } from "./mutation-tracker.ts";
import { placeOf } from "./slide-places.ts";
import { editor } from "./store.ts";
import { trackEdit } from "./transient-edits.ts";

type Update = (slide: RenderSlide) => RenderSlide;

export interface Projection {
  /** The present place of the slide, which others may move while the edit waits for something. */
  readonly slideIndex: number;
  /** Changes the drawing again, as when a new element learns its real id. */
  redraw(update: Update): void;
  /** Marks a change as applied, so that a later failure doesn't take it back. */
  keep(update: Update): void;
}

/**
 * Draws `expected` on a slide, and then sends the edit. If `send` returns nothing or fails, the drawing is undone.
 * Returns whether the edit was applied.
 */
export async function projectEdit(
  expected: Update,
  send: (projection: Projection) => Promise<DirectMutationAck | null>,
  slideIndex = editor.getState().current,
): Promise<boolean> {
  let before = editor.getState().slides[slideIndex];
  if (!before) return false;
  const { slideId } = before;
  const token = tracker.begin(slideId);
  const redraw = (update: Update) => {
    const place = placeOf(slideId);
    const slide = editor.getState().slides[place];
    if (slide) applySlide(place, update(slide));
  };
  const keep = (update: Update) => {
    before &&= update(before);
  };
  let ack: DirectMutationAck | null = null;
  try {
    redraw(expected);
    const projection = {
      get slideIndex() {
        return placeOf(slideId);
      },
      redraw,
      keep,
    };
    ack = await trackEdit(send(projection));
    return ack !== null;
  } finally {
    if (!ack && tracker.acceptCommand(token)) redraw((slide) => before ?? slide);
    finishCommand(token, ack ? { revision: ack.revisionAfter, stateId: ack.stateId } : undefined);
  }
}
