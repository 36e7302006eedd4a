/** Opens the text editor from the stage, by a click, a key or typed text, and closes it. */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { isComposing } from "../../ui-kit/index.ts";
import {
  activeRange,
  currentSlide,
  type EditorState,
  editor,
  hasSelection,
  isEditUnderWay,
  isShape,
  type Point,
  reportFailure,
  selectedNode,
  settle,
} from "../editor/index.ts";
import { awaitedText, beginTextEditing, endTextEditing, type TextTarget } from "../text/index.ts";
import { cellAt } from "./rules/hits.ts";
import { slideNow } from "./store.ts";

/** Opens the text of an element at a point, which in a table is the text of the cell there. */
export function startTyping(node: RenderNode, { x, y, word = false }: Point & { readonly word?: boolean }): void {
  const slide = slideNow();
  beginTextEditing((slide && cellAt(slide, node, { x, y })) ?? { sourceId: node.sourceId }, { x, y, word });
}

export function stopTyping(): void {
  const { editing, editingCell } = editor.getState();
  if (editing || editingCell) endTextEditing();
}

/**
 * The text that a typed key replaces: that of the selected shape or the first chosen cell or, with nothing selected,
 * the first text that the slide still waits for.
 */
export function placeToTypeIn(state: EditorState): TextTarget | undefined {
  const node = hasSelection(state) ? selectedNode(state) : awaitedText(currentSlide(state));
  if (!node || state.master || state.tool.kind !== "select" || state.editing || state.editingCell) return undefined;
  const { sourceId } = node;
  const range = node.type === "table" ? activeRange(state, node) : undefined;
  if (range) return { sourceId, row: range.top, col: range.left };
  return isShape(node) && !node.line ? { sourceId } : undefined;
}

/** What was typed while the slide that it is meant for is still being made. */
let early = "";

function typeWhenSettled(text: string): void {
  early += text;
  if (early !== text) return;
  void settle()
    .catch(reportFailure)
    .then(() => {
      const [typed, target] = [early, placeToTypeIn(editor.getState())];
      early = "";
      if (target) beginTextEditing(target, { typed });
    });
}

/**
 * Types text into the selection. The order is kept, even if a part of the text has to wait. Returns whether there is a
 * place for it.
 */
export function typeText(text: string): boolean {
  const state = editor.getState();
  const target = placeToTypeIn(state);
  const isAwaited = early !== "" || (!hasSelection(state) && !state.master && isEditUnderWay());
  if (isAwaited) typeWhenSettled(text);
  else if (target) beginTextEditing(target, { typed: text });
  return isAwaited || target !== undefined;
}

export function typeIntoSelection(event: KeyboardEvent): void {
  if (event.ctrlKey || event.metaKey || event.altKey) return;
  if (event.key.length !== 1 || isComposing(event) || (event.key === " " && !early)) return;
  if (typeText(event.key)) event.preventDefault();
}
