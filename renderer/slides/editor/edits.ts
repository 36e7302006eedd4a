/** Sending an edit and showing its answer. A failure is thrown; commands report theirs by themselves. */
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { api, runtime } from "./adapter.ts";
import { applySlide, applySlides, withLiveSelection } from "./deck.ts";
import { type CommandToken, tracker, type Version } from "./mutation-tracker.ts";
import { currentSlide, indexOfCurrentThen, shownSlide } from "./selection.ts";
import { placeOf } from "./slide-places.ts";
import { type EditorState, editor } from "./store.ts";
import { trackEdit } from "./transient-edits.ts";

/** The answer to an edit of one slide. Null says that nothing was changed. */
type SlideAnswer = RenderSlide | { readonly slide: RenderSlide } | { readonly error: string } | null;
type DeckAnswer =
  | readonly RenderSlide[]
  | { readonly slides: readonly RenderSlide[] | null; readonly index?: number }
  | { readonly error: string }
  | null;

function slideIn(answer: SlideAnswer): RenderSlide | undefined {
  if (!answer || "error" in answer) return undefined;
  return "slide" in answer ? answer.slide : answer;
}

export function finishCommand(token: CommandToken, version?: Version): void {
  const held = tracker.finish(token, version, true);
  if (held) applySlide(held.slideIndex, held.slide);
}

/**
 * Sends an edit of the shown slide, which in the master view is the open master or layout, or of another slide. `on` is
 * the place of that slide or, after a wait, an earlier state in which it was the current one: others may have moved it
 * since. What `follow` selects or opens appears in one step with the answer. In two steps, everything that depends on
 * the selection would disappear and return. `follow` has to select by itself, since its result is ignored.
 */
export async function editSlide<Answer extends SlideAnswer>(
  send: (slideIndex: number) => Promise<Answer>,
  on: number | EditorState = editor.getState().current,
  follow?: (answer: NonNullable<Answer>) => undefined,
): Promise<Answer> {
  const slideIndex = typeof on === "number" ? on : indexOfCurrentThen(on);
  if (slideIndex === undefined) throw new CodedError("SLIDE_NOT_FOUND", "The slide was deleted");
  const { master, slides } = editor.getState();
  const masterIndex = master?.index;
  const slideId = slides[slideIndex]?.slideId;
  const token = tracker.begin(slideId);
  let drawn: Version | undefined;
  try {
    const answer = await trackEdit(send(slideIndex));
    const slide = slideIn(answer);
    if (slide && masterIndex !== undefined) applyMasterPart(masterIndex, slide);
    else if (slide && tracker.acceptAnswer(token)) {
      applySlide(slideIndex, slide);
      // A slide that was held back meanwhile is older than this one, unless somebody else has edited since.
      // The page itself hears of the document's new version only after the answer.
      drawn = { revision: runtime.documentRevision(), stateId: "" };
    }
    if (answer && slide && currentSlide(editor.getState())?.slideId === slideId) follow?.(answer);
    return answer;
  } finally {
    finishCommand(token, drawn);
  }
}

/** Like `editSlide`, but shows the slide as `expected` until the answer is there. */
export async function editSlideAhead(
  expected: RenderSlide,
  send: (slideIndex: number) => Promise<SlideAnswer>,
): Promise<void> {
  const state = editor.getState();
  const before = shownSlide(state);
  const { master, current } = state;
  const show = (slide: RenderSlide) => (master ? applyMasterPart(master.index, slide) : applySlide(current, slide));
  show(expected);
  try {
    await editSlide(send);
  } finally {
    // Others may have moved the slide.
    const isUnanswered = shownSlide({ ...editor.getState(), current: placeOf(before?.slideId) }) === expected;
    if (before && isUnanswered) show(before);
  }
}

function applyMasterPart(index: number, slide: RenderSlide): void {
  editor.setState((state) => {
    const item = state.master?.items[index];
    if (!state.master || !item) return state;
    const items = state.master.items.with(index, { ...item, slide });
    return withLiveSelection(state, { master: { ...state.master, items } });
  });
}

/** Sends an edit that returns all slides. If the result names one of them, that becomes the current slide. */
export async function editDeck<Answer extends DeckAnswer>(send: () => Promise<Answer>): Promise<Answer> {
  const { documentKey } = editor.getState();
  const answer = await trackEdit(send());
  const outcome: DeckAnswer = answer;
  if (!outcome || "error" in outcome || documentKey !== editor.getState().documentKey) return answer;
  if (!("slides" in outcome)) applySlides(outcome);
  else if (outcome.slides) applySlides(outcome.slides, outcome.index);
  return answer;
}

/** Makes all edits of `work` a single step of the history. Within another such step, `work` joins that. */
export function inOneStep<Result>(work: () => Promise<Result>): Promise<Result> {
  const step = async () => {
    const isOutermost = await api.beginHistoryBatch();
    try {
      return await work();
    } finally {
      if (isOutermost) await api.endHistoryBatch();
    }
  };
  return trackEdit(step());
}
