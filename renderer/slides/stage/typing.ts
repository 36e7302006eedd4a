/** Opens the text editor from the stage, by a click, a key or typed text, and closes it. */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import { isComposing } from "../../ui-kit/index.ts";
import { editor, type Point } from "../editor/index.ts";
import { beginTextEditing, endTextEditing, isAnythingHeld, typeText } from "../text/index.ts";
import { cellAt } from "./rules/hits.ts";
import { slideNow } from "./store.ts";

/** Opens the text of an element at a point, which in a table is the text of the cell there. */
export function startTyping(node: RenderNode, { x, y }: Point, whole?: "word"): void {
  const slide = slideNow();
  beginTextEditing((slide && cellAt(slide, node, { x, y })) ?? { sourceId: node.sourceId }, { x, y, whole });
}

export function stopTyping(): void {
  const { editing, editingCell } = editor.getState();
  if (editing || editingCell) endTextEditing();
}

export function typeIntoSelection(event: KeyboardEvent): void {
  if (event.ctrlKey || event.metaKey || event.altKey) return;
  if (event.key.length !== 1 || isComposing(event) || (event.key === " " && !isAnythingHeld())) return;
  if (typeText(event.key)) event.preventDefault();
}
