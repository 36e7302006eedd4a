/**
 * Opens and closes the in-place text editor. The editor's store says which text is edited, and `TextEditorLayer` shows
 * the text editor accordingly.
 */
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  commitTransientEdits,
  type EditorCommand,
  type EditorState,
  editor,
  isShape,
  type Point,
  pathTo,
  select,
  selectedNode,
  shownSlide,
  showReason,
} from "../editor/index.ts";
import type { TextRange } from "./model/paragraphs.ts";
import { t } from "./texts.ts";
import { typing } from "./typing.ts";

export type TextTarget = NonNullable<EditorState["editing"]> | NonNullable<EditorState["editingCell"]>;

/**
 * The initial caret or selection. A point is in the slide's pixels: with `whole`, the word or paragraph there is
 * selected, and with `from`, all text between the two points. `typed` replaces the whole text. A `TextRange` is only shown as
 * selected, without taking the focus.
 */
export type Caret =
  | "start"
  | "end"
  | "all"
  | (Point & { readonly whole?: "word" | "paragraph" | undefined; readonly from?: Point })
  | { readonly typed: string }
  | TextRange;

export function isRange(caret: Caret | null): caret is TextRange {
  return typeof caret === "object" && caret !== null && "paragraph" in caret;
}

function holdsText(node: RenderNode | undefined): boolean {
  return isShape(node) && !node.line;
}

export function beginTextEditing(target: TextTarget, caret: Caret = "end"): void {
  const state = editor.getState();
  const path = pathTo(shownSlide(state), target.sourceId);
  const node = path.at(-1);
  const isCell = "row" in target;
  if (node?.type === "group" && node.diagram) showReason(t.inDiagram());
  if (!isCell && !holdsText(node)) return;
  if (isCell && state.master) showReason(t.notInMaster());
  else if (path.length > (isCell ? 1 : 2)) showReason(t.ungroupFirst());
  else {
    void commitTransientEdits();
    typing.setState({ caret });
    select([target.sourceId]);
    editor.setState(isCell ? { editing: null, editingCell: target } : { editing: target, editingCell: null });
  }
}

/**
 * Selects the text between two points. The selection is kept in the store until the text is open, which can take longer
 * than the drag that selects it.
 */
export function selectUpTo({ x, y }: Point, from: Point): void {
  typing.setState({ caret: { x, y, from } });
}

/** Waits until the text is open and its selection has been set. */
export function caretPlaced(): Promise<void> {
  return new Promise((done) => {
    const check = () => {
      const { editing, editingCell } = editor.getState();
      if (typing.getState().caret && (editing || editingCell)) return;
      for (const stop of stops) stop();
      done();
    };
    const stops = [typing.subscribe(check), editor.subscribe(check)];
    check();
  });
}

export function endTextEditing(): void {
  void commitTransientEdits();
  editor.setState({ editing: null, editingCell: null });
}

export const editText: EditorCommand = {
  id: "text.edit",
  label: t.editText,
  icon: "textBox",
  keys: ["F2", "Enter"],
  inTextFields: false,
  hidden: (state) => !holdsText(selectedNode(state)) || state.editing !== null,
  run: ({ selectedIds: [sourceId] }) => sourceId && beginTextEditing({ sourceId }, "all"),
};
