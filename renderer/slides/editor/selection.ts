/** Returns the selected slides and elements from the editor's state. */
import type { RenderNode, RenderSlide } from "../../../pptx-runtime/render/index.ts";
import { findNode, groupIdOf } from "./nodes.ts";
import { type EditorState, editor } from "./store.ts";
import { commitTransientEdits } from "./transient-edits.ts";

export function currentSlide({ slides, current }: EditorState): RenderSlide | undefined {
  return slides[current];
}

/**
 * The present index of the slide that was current in `then`. Undefined if the slide is gone, or another document is
 * open.
 */
export function indexOfCurrentThen(then: EditorState): number | undefined {
  const { slides, documentKey } = editor.getState();
  const index = slides.findIndex(({ slideId }) => slideId === currentSlide(then)?.slideId);
  return index >= 0 && documentKey === then.documentKey ? index : undefined;
}

/** The slide on the stage: the current one, or the master or layout that is being edited. */
export function shownSlide(state: EditorState): RenderSlide | undefined {
  return state.master ? state.master.items[state.master.index]?.slide : currentSlide(state);
}

/** Tells whether slide commands can be used. The master view has methods of its own, for a few edits only. */
export function canEditSlide(state: EditorState): boolean {
  return !state.master && currentSlide(state) !== undefined;
}

/** Whether somebody is typing in a shape or a table's cell. */
export function isTyping({ editing, editingCell }: EditorState): boolean {
  return Boolean(editing ?? editingCell);
}

export function hasSelection(state: EditorState): boolean {
  return state.selectedIds.length > 0;
}

let lastAsked: { slide: RenderSlide | undefined; ids: readonly string[]; nodes: readonly RenderNode[] } | undefined;

/**
 * The selected elements. The list is the same record for as long as slide and selection are, since every control asks
 * for it after every change.
 */
export function selectedNodes(state: EditorState): readonly RenderNode[] {
  const slide = shownSlide(state);
  const ids = state.selectedIds;
  if (!lastAsked || lastAsked.slide !== slide || lastAsked.ids !== ids) {
    lastAsked = { slide, ids, nodes: ids.flatMap((id) => findNode(slide, id) ?? []) };
  }
  return lastAsked.nodes;
}

/** The selected element, if there is exactly one. */
export function selectedNode(state: EditorState): RenderNode | undefined {
  const nodes = selectedNodes(state);
  return nodes.length === 1 ? nodes[0] : undefined;
}

/**
 * The slides to which commands for slides apply, in order: those that are selected in the strip, or else the current
 * one.
 */
export function selectedSlideIndices({ slides, chosenSlideIds, current }: EditorState): number[] {
  const chosen = new Set(chosenSlideIds);
  const indices = slides.flatMap(({ slideId = "" }, index) => (chosen.has(slideId) ? [index] : []));
  return indices.length > 0 || !slides[current] ? indices : [current];
}

/**
 * Selects elements. Selecting members of a group enters that group. Typing goes on only if its element is the only one
 * selected.
 */
export function select(selectedIds: readonly string[]): void {
  const state = editor.getState();
  const [first] = selectedIds;
  const typedIn = (state.editing ?? state.editingCell)?.sourceId;
  const endsTyping = typedIn !== undefined && (selectedIds.length !== 1 || first !== typedIn);
  if (endsTyping) void commitTransientEdits();
  editor.setState({
    selectedIds,
    chosenCells: null,
    enteredGroupId: (first && groupIdOf(shownSlide(state), first)) || null,
    ...(endsTyping && { editing: null, editingCell: null }),
  });
}

/**
 * Selects what a person has put on the slide or picked out by a command, and gives the stage the focus: the next key is
 * meant for these elements.
 */
export function selectWithKeys(selectedIds: readonly string[]): void {
  select(selectedIds);
  if (selectedIds.length > 0) focusStage();
}

/** The element that has the focus while something on the slide is selected. */
export function stageElement(): HTMLElement | null {
  return document.querySelector("[data-stage-area] > [role=application]");
}

/**
 * Focuses the stage. The field for early typing returns the focus itself, when an input method has finished its word.
 */
export function focusStage(): void {
  if (document.activeElement?.hasAttribute("data-keeps-keys")) return;
  stageElement()?.focus({ preventScroll: true });
}
