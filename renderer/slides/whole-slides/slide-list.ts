/**
 * Edits of whole slides. They are sent as transactions, which answer no slides, and the page changes its own list to
 * match. So they are as fast in a long deck as in a short one. The whole deck then arrives as an event.
 */
import type { CanonicalOp, RenderSlide, SectionInfo } from "../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../shared/index.ts";
import {
  afterEarlierEdits,
  api,
  applySlides,
  currentSlide,
  type EditorState,
  editor,
  selectedSlideIndices,
  withIndexesIn,
} from "../editor/index.ts";

/** Runs an edit after all earlier ones, with the list that they have left: edits name slides by their position. */
export function inTurn<Result>(work: (state: EditorState) => Promise<Result>): Promise<Result> {
  return afterEarlierEdits(() => work(editor.getState()));
}

/**
 * Runs an edit for the slides that are selected now, even if people go on to another slide before its turn. If an
 * earlier edit still selects what it has made, that is what they had in mind.
 */
export function forSelectedSlides<Result>(work: (state: EditorState) => Promise<Result>): Promise<Result> {
  const selectionOf = (state: EditorState) => ({
    currentId: currentSlide(state)?.slideId,
    chosenSlideIds: state.chosenSlideIds,
  });
  let asked = selectionOf(editor.getState());
  let isEdit = false;
  const stop = editor.subscribe((state, before) => {
    if (state.slides !== before.slides && !isEdit) {
      isEdit = true;
      // An edit selects what it has made in the same task in which it shows that.
      queueMicrotask(() => (isEdit = false));
    }
    const [now, earlier] = [selectionOf(state), selectionOf(before)];
    const isMoved = now.currentId !== earlier.currentId || now.chosenSlideIds !== earlier.chosenSlideIds;
    if (isEdit && isMoved) asked = now;
  });
  const turn = inTurn((state) => {
    stop();
    const { currentId, chosenSlideIds } = asked;
    return work({ ...state, chosenSlideIds, current: state.slides.findIndex(({ slideId }) => slideId === currentId) });
  });
  return turn.finally(stop);
}

const MAX_OPS = 100;

/**
 * Applies the ops as one step of the history, or as a few if there are too many for one transaction. They name slides by
 * their places in `slides`. Returns the ids of what they have created.
 */
export async function transact(
  ops: readonly CanonicalOp[],
  slides: readonly RenderSlide[] = editor.getState().slides,
): Promise<string[]> {
  const created: string[] = [];
  let order: readonly Listed[] = slides;
  for (let start = 0; start < ops.length; start += MAX_OPS) {
    const some = ops.slice(start, start + MAX_OPS);
    const answer = await withIndexesIn(order, () => api.applyTxn({ ops: some }));
    if (!answer.applied) throw new Error(answer.failures?.[0]?.error);
    const made = answer.records.flatMap((record) => record.created ?? []);
    created.push(...made);
    order = orderAfter(order, some, made);
  }
  return created;
}

type Listed = Pick<RenderSlide, "slideId">;

/** The order of the slides after these ops, to which the indexes of the next transaction refer. */
function orderAfter(slides: readonly Listed[], ops: readonly CanonicalOp[], created: readonly string[]): Listed[] {
  const order = [...slides];
  const made = created.values();
  for (const op of ops) {
    if (op.op === "deleteSlide") order.splice(Number(op.target.slide), 1);
    else if (op.op === "moveSlide") order.splice(op.to, 0, ...order.splice(Number(op.target.slide), 1));
    else if (op.op === "duplicateSlide") order.splice(Number(op.target.slide) + 1, 0, { slideId: made.next().value });
  }
  return order;
}

type Where = { readonly target: { readonly slide: number } };

export const onSlide = (slide: number): Where => ({ target: { slide } });

/** Applies an op to each selected slide. The changed slides arrive as events. */
export function editSelectedSlides(opFor: (where: Where) => CanonicalOp): Promise<unknown> {
  return forSelectedSlides((state) => transact(selectedSlideIndices(state).map((index) => opFor(onSlide(index)))));
}

export function chooseSlides(slides: readonly RenderSlide[]): void {
  editor.setState({ chosenSlideIds: slides.length > 1 ? slides.flatMap(({ slideId }) => slideId ?? []) : [] });
}

async function fetchSlide(slideId: string): Promise<RenderSlide> {
  const answer = await api.query({ kind: "slide", slideId });
  if (!answer.ok) throw new CodedError(answer.error.code, answer.error.message);
  if (answer.value.kind !== "slide") throw new Error("The answer holds no slide");
  return answer.value.slide;
}

/** Applies ops that put new slides behind the one at `last`, and selects those. */
export async function insertSlides({ slides }: EditorState, last: number, ops: readonly CanonicalOp[]): Promise<void> {
  const created = await transact(ops, slides);
  const added = await Promise.all(created.map(fetchSlide));
  const now = editor.getState().slides.filter(({ slideId = "" }) => !created.includes(slideId));
  const index = placeIn(now, slides[last]?.slideId) + 1;
  applySlides(now.toSpliced(index, 0, ...added), index);
  chooseSlides(added);
}

const placeIn = (slides: readonly RenderSlide[], id: string | undefined) =>
  slides.findIndex(({ slideId }) => slideId === id);

/**
 * Shows the new order of the slides. If others have changed the order in the meantime, nothing is done, since the page
 * will receive the whole deck.
 */
function showOrder(before: readonly RenderSlide[], after: readonly RenderSlide[]): void {
  const now = editor.getState().slides;
  const isOvertaken = now.length !== before.length || now.some(({ slideId }, at) => slideId !== before[at]?.slideId);
  if (!isOvertaken) applySlides(after.flatMap(({ slideId }) => now[placeIn(now, slideId)] ?? []));
}

/** Duplicates the selected slides, and puts the copies behind the last of them. */
export function duplicateSelectedSlides(): Promise<void> {
  return forSelectedSlides((state) => {
    const indices = selectedSlideIndices(state);
    const end = (indices.at(-1) ?? 0) + 1;
    const ops = indices.flatMap((index, done): CanonicalOp[] => {
      const copy: CanonicalOp = { op: "duplicateSlide", ...onSlide(index) };
      const to = end + done;
      return to === index + 1 ? [copy] : [copy, { op: "moveSlide", ...onSlide(index + 1), to }];
    });
    return insertSlides(state, end - 1, ops);
  });
}

export function canDeleteSlides(state: EditorState): boolean {
  return !state.master && selectedSlideIndices(state).length < state.slides.length;
}

export async function removeSlides(state: EditorState): Promise<void> {
  if (!canDeleteSlides(state)) return;
  const indices = selectedSlideIndices(state);
  const ops = indices.toReversed().map((index): CanonicalOp => ({ op: "deleteSlide", ...onSlide(index) }));
  await transact(ops, state.slides);
  const doomed = new Set(indices.map((index) => state.slides[index]?.slideId));
  const isDoomed = ({ slideId }: RenderSlide) => doomed.has(slideId);
  const { slides, current } = editor.getState();
  const isShown = slides[current] && isDoomed(slides[current]);
  applySlides(
    slides.filter((slide) => !isDoomed(slide)),
    isShown ? slides.findIndex(isDoomed) : undefined,
  );
  if (isShown) chooseSlides([]);
}

/** A place to drop slides at. It names the section too, since a place between two sections could belong to either. */
export interface Drop {
  /** The index of the slide that the moved ones precede, or the number of slides. */
  readonly before: number;
  readonly sectionId: string | undefined;
}

export function sectionOf(sections: readonly SectionInfo[], slideIndex: number): SectionInfo | undefined {
  return sections.find(({ slideIndices }) => slideIndices.includes(slideIndex));
}

/**
 * Plans a move. `order` holds the old position of each slide, `sections` the slides that each section has afterwards,
 * and `ops` the steps to get there. There are none if nothing changes.
 */
export function planMove(count: number, oldSections: readonly SectionInfo[], moved: readonly number[], drop: Drop) {
  const isMoved = new Set(moved);
  const positions = Array.from({ length: count }, (_, index) => index);
  const staying = positions.filter((index) => !isMoved.has(index));
  const start = staying.filter((index) => index < drop.before).length;
  const order = staying.toSpliced(start, 0, ...moved);

  // Each op names a slide by its position at that time. Slides that move towards the end do so from the last to the
  // first, and those that move towards the beginning from the first to the last, so that none shifts another that has
  // still to move. A slide that stays has no op: a move to its own place would be refused, and the whole transaction
  // with it.
  const moves = moved.map((from, offset) => ({ from, to: start + offset }));
  const ops = [
    ...moves.filter(({ from, to }) => from < to).reverse(),
    ...moves.filter(({ from, to }) => from > to),
  ].map(({ from, to }): CanonicalOp => ({ op: "moveSlide", target: { slide: from }, to }));

  const ownerOf = (index: number) => (isMoved.has(index) ? drop.sectionId : sectionOf(oldSections, index)?.id);
  const owners = order.map(ownerOf);
  const sections = oldSections.map((section) => ({
    ...section,
    slideIndices: positions.filter((index) => owners[index] === section.id),
  }));
  const changesSection = moved.some((index) => sectionOf(oldSections, index)?.id !== drop.sectionId);
  if (sections.length > 0 && (ops.length > 0 || changesSection)) ops.push({ op: "setSections", sections });
  return { order, sections, ops };
}

export function moveSelectedSlides(dropFor: (state: EditorState) => Drop): Promise<void> {
  return forSelectedSlides(async (state) => {
    const { order, sections, ops } = planMove(
      state.slides.length,
      state.sections,
      selectedSlideIndices(state),
      dropFor(state),
    );
    if (ops.length === 0) return;
    await transact(ops, state.slides);
    const moved = order.flatMap((index) => state.slides[index] ?? []);
    showOrder(state.slides, moved);
    editor.setState({ sections });
  });
}
