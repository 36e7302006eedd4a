/**
 * Edits of whole slides. They go as transactions, which answer no slides, and the page changes its own list to match:
 * so they are felt as quickly in a long deck as in a short one. The whole deck follows as an event.
 */
import type { CanonicalOp, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../shared/index.ts";
import {
  afterEarlierEdits,
  api,
  applySlides,
  type EditorState,
  editor,
  selectedSlideIndices,
} from "../editor/index.ts";
import { type Drop, planMove } from "./move-plan.ts";

/** Slides are named by position, so each edit starts from the list as the one before it has left it. */
export function inTurn<Result>(work: (state: EditorState) => Promise<Result>): Promise<Result> {
  return afterEarlierEdits(() => work(editor.getState()));
}

const MAX_OPS = 100;

/** One step of the history; for so many slides that they don't fit into one transaction, a few. */
export async function transact(ops: readonly CanonicalOp[]): Promise<void> {
  for (let start = 0; start < ops.length; start += MAX_OPS) {
    const answer = await api.applyTxn({ ops: ops.slice(start, start + MAX_OPS) });
    if (!answer.applied) throw new Error(answer.failures?.[0]?.error);
  }
}

type Where = { readonly target: { readonly slide: number } };

export const onSlide = (slide: number): Where => ({ target: { slide } });

/** Each changed slide comes back as an event. */
export function editSelectedSlides(opFor: (where: Where) => CanonicalOp): Promise<void> {
  return inTurn((state) => transact(selectedSlideIndices(state).map((index) => opFor(onSlide(index)))));
}

export function chooseSlides(slides: readonly RenderSlide[]): void {
  editor.setState({ chosenSlideIds: slides.length > 1 ? slides.flatMap(({ slideId }) => slideId ?? []) : [] });
}

async function fetchSlide(slideIndex: number): Promise<RenderSlide> {
  const answer = await api.query({ kind: "slide", slideIndex });
  if (!answer.ok) throw new CodedError(answer.error.code, answer.error.message);
  if (answer.value.kind !== "slide") throw new Error("The answer holds no slide");
  return answer.value.slide;
}

/** The ops put `count` new slides at `index`; those become the selection. */
export async function insertSlides({ slides }: EditorState, index: number, count: number, ops: readonly CanonicalOp[]) {
  await transact(ops);
  const added = await Promise.all(Array.from({ length: count }, (_, offset) => fetchSlide(index + offset)));
  const now = editor.getState().slides;
  applySlides(now.length === slides.length ? now.toSpliced(index, 0, ...added) : now, index);
  chooseSlides(added);
}

/** The copies follow the last of the selected slides. */
export function duplicateSelectedSlides(): Promise<void> {
  return inTurn((state) => {
    const indices = selectedSlideIndices(state);
    const end = (indices.at(-1) ?? 0) + 1;
    const ops = indices.flatMap((index, done): CanonicalOp[] => {
      const copy: CanonicalOp = { op: "duplicateSlide", ...onSlide(index) };
      const to = end + done;
      return to === index + 1 ? [copy] : [copy, { op: "moveSlide", ...onSlide(index + 1), to }];
    });
    return insertSlides(state, end, indices.length, ops);
  });
}

export function canDeleteSlides(state: EditorState): boolean {
  return !state.master && selectedSlideIndices(state).length < state.slides.length;
}

export async function removeSlides(state: EditorState): Promise<void> {
  if (!canDeleteSlides(state)) return;
  const indices = selectedSlideIndices(state);
  await transact(indices.toReversed().map((index) => ({ op: "deleteSlide", ...onSlide(index) })));
  const doomed = new Set(indices);
  applySlides(
    state.slides.filter((_, index) => !doomed.has(index)),
    indices[0],
  );
  chooseSlides([]);
}

export function moveSelectedSlides(dropFor: (state: EditorState) => Drop): Promise<void> {
  return inTurn(async (state) => {
    const { order, sections, ops } = planMove(
      state.slides.length,
      state.sections,
      selectedSlideIndices(state),
      dropFor(state),
    );
    if (ops.length === 0) return;
    await transact(ops);
    applySlides(order.flatMap((index) => state.slides[index] ?? []));
    editor.setState({ sections });
  });
}
