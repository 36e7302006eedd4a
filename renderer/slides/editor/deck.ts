/** Shows the slides that the main process sends, and keeps the person's place and selection. */
import type { DeckState, OpenResult, RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { clamp } from "../../../shared/index.ts";
import { tracker } from "./mutation-tracker.ts";
import { findNode, presentId } from "./nodes.ts";
import { selectedNode, shownSlide } from "./selection.ts";
import { type EditorState, editor, NOTHING_SELECTED } from "./store.ts";
import { commitTransientEdits } from "./transient-edits.ts";

/** Keeps an element selected when an edit has given it a new id, with its chosen cells and its open text. */
function followingRename(before: EditorState, next: EditorState): EditorState {
  const node = selectedNode(before);
  const slide = shownSlide(next);
  if (!node || next.selectedIds !== before.selectedIds || slide?.slideId !== shownSlide(before)?.slideId) return next;
  const sourceId = presentId(slide, node);
  if (sourceId === node.sourceId) return next;
  const { editing, editingCell, chosenCells } = next;
  return {
    ...next,
    selectedIds: [sourceId],
    editing: editing && { sourceId },
    editingCell: editingCell && { ...editingCell, sourceId },
    chosenCells: chosenCells && { ...chosenCells, sourceId },
  };
}

/**
 * Returns the changed state. Elements that no longer exist aren't selected any more. An element that an edit has just
 * created stays selected, although it isn't drawn yet.
 */
export function withLiveSelection(state: EditorState, changes: Partial<EditorState>): EditorState {
  const next = followingRename(state, { ...state, ...changes });
  const [before, slide] = [shownSlide(state), shownSlide(next)];
  const isUndrawn = (id: string) => before?.slideId === slide?.slideId && !findNode(before, id);
  const selectedIds = next.selectedIds.filter((id) => findNode(slide, id) || isUndrawn(id));
  if (selectedIds.length === next.selectedIds.length) return next;
  return selectedIds.length === 0 ? { ...next, ...NOTHING_SELECTED } : { ...next, selectedIds };
}

/** Shows the new state of a slide, also if others have moved it from this place since it was requested. */
export function applySlide(index: number, slide: RenderSlide): void {
  editor.setState((state) => {
    const isSame = ({ slideId }: RenderSlide) => slideId === slide.slideId;
    const place = state.slides[index] && isSame(state.slides[index]) ? index : state.slides.findIndex(isSame);
    return place < 0 ? state : withLiveSelection(state, { slides: state.slides.with(place, slide) });
  });
}

/** Replaces all slides. The current one stays current wherever it has moved, unless `index` names another. */
export function applySlides(slides: readonly RenderSlide[], index?: number): void {
  tracker.reset();
  showSlides(slides, index);
}

/**
 * Shows the deck after others have changed it. A slide that the person is editing is moved immediately, but its content
 * is only updated after the edit was answered. Otherwise, what the person has just drawn or selected would disappear.
 */
export function followDeck({ slides, revision, stateId }: Omit<DeckState, "size">, index?: number): void {
  const shown = new Map(editor.getState().slides.map((slide) => [slide.slideId, slide]));
  const drawn = slides.map((slide, slideIndex) =>
    tracker.deferNative({ slideIndex, slide, revision, stateId }) ? slide : (shown.get(slide.slideId) ?? slide),
  );
  showSlides(drawn, index);
}

function showSlides(slides: readonly RenderSlide[], index?: number): void {
  editor.setState((state) => {
    const slideId = state.slides[state.current]?.slideId;
    const movedTo = slides.findIndex((slide) => slide.slideId === slideId);
    const current = clamp(index ?? (movedTo < 0 ? state.current : movedTo), 0, Math.max(0, slides.length - 1));
    const isAnother = current !== movedTo && !state.master;
    return withLiveSelection(state, { slides, current, ...(isAnother && { ...NOTHING_SELECTED, chosenSlideIds: [] }) });
  });
}

export function adoptDocument({ path, slides, size, defaultFont }: OpenResult): void {
  tracker.reset();
  editor.setState((state) => ({
    documentKey: state.documentKey + 1,
    path,
    slides,
    size,
    defaultFont: defaultFont ?? null,
    dirty: false,
    current: 0,
    chosenSlideIds: [],
    sections: [],
    collapsedSectionIds: [],
    master: null,
    ...NOTHING_SELECTED,
    tool: { kind: "select" },
    status: "",
  }));
}

/** Shows another slide. If several slides are selected in the strip, they stay selected. */
export function goToSlide(index: number): void {
  const { slides, current, chosenSlideIds, tool } = editor.getState();
  if (index === current || !slides[index]) return;
  void commitTransientEdits();
  editor.setState({
    current: index,
    ...NOTHING_SELECTED,
    ...(chosenSlideIds.length < 2 && { chosenSlideIds: [] }),
    ...(tool.kind === "crop" && { tool: { kind: "select" } }),
  });
}
