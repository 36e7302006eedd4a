/** Where the stage hands over to the text editor, and takes over again. */
import type { RenderNode } from "../../../pptx-runtime/pptx-render/portable.ts";
import { editor, isShape, type Point, selectedNode } from "../editor/index.ts";
import { beginTextEditing, endTextEditing } from "../text/index.ts";
import { cellAt } from "./rules/hits.ts";
import { slideNow } from "./store.ts";

/** In a table, it is the cell at the point that is typed in. */
export function startTyping(node: RenderNode, { x, y }: Point): void {
  const slide = slideNow();
  beginTextEditing((slide && cellAt(slide, node, { x, y })) ?? { sourceId: node.sourceId }, { x, y });
}

export function stopTyping(): void {
  const { editing, editingCell } = editor.getState();
  if (editing || editingCell) endTextEditing();
}

export function typeIntoSelection(event: KeyboardEvent): void {
  const state = editor.getState();
  const node = selectedNode(state);
  if (event.key.length !== 1 || event.key === " " || state.tool.kind !== "select" || !isShape(node)) return;
  event.preventDefault();
  beginTextEditing({ sourceId: node.sourceId }, { typed: event.key });
}
