/** Connects the editable text to the page. This is the entry of the editor's code, which is loaded separately. */
import { isSameJson } from "../../../../shared/index.ts";
import "prosemirror-view/style/prosemirror.css";
import { closeHistory, redoDepth, undoDepth } from "prosemirror-history";
import type { EditableText, TextAddress } from "../../../../pptx-runtime/contract/index.ts";
import {
  type AfterCommit,
  editor,
  holdingKeys,
  isCommandAwaited,
  NO_STEPS,
  type Point,
  registerTransientEdit,
  reportFailure,
  sendAtPauses,
} from "../../editor/index.ts";
import { isStepping, redo, stepDocument, undo } from "../../history/commands.ts";
import { type Caret, endTextEditing } from "../begin.ts";
import { copiedCells, fillCells } from "../copied-cells.ts";
import { isHoldingTyping, nextHeldTyping } from "../early-typing.tsx";
import { withOrigins } from "../model/paragraphs.ts";
import { goToNextText } from "../next-text.ts";
import { handlePaste } from "../paste-handler.ts";
import { type OpenEditor, typing } from "../typing.ts";
import { followArrow, moveToCell } from "./cell-walk.ts";
import { changeFont, changeParagraphs, summaryOf } from "./commands.ts";
import type { Setting } from "./paragraph-look.ts";
import { toDoc } from "./schema.ts";
import { TextSession } from "./session.ts";
import { createView, focusText, placeCaret, takeInput } from "./view.ts";

export interface EditorFrame {
  readonly element: HTMLElement;
  setting(): Setting;
  /** Whether the frame grows or the text shrinks if the text doesn't fit. */
  fitsItsText(): boolean;
  onScreen(point: Point): Point;
}

export function openEditor(frame: EditorFrame, address: TextAddress, text: EditableText) {
  const held = withOrigins(text.paragraphs);
  const view = createView(frame.element, toDoc(held), {
    setting: frame.setting,
    changed(previous) {
      const summary = summaryOf(view.state);
      if (!isSameJson(summary, typing.getState().summary)) typing.setState({ summary });
      if (view.state.doc === previous.doc) return;
      session.noteDepth();
      const typedSteps = { canUndo: undoDepth(view.state) > 0, canRedo: redoDepth(view.state) > 0 };
      if (!isSameJson(typedSteps, editor.getState().typedSteps)) editor.setState({ typedSteps });
      if (session.awaitsLook || (frame.fitsItsText() && hasNewHeight())) session.commitSoon();
      pauses.typed();
    },
    // The editor closes after the slide has been updated with the new text.
    leave: () => leaveFor("slide", () => session.commit().then(() => view.isDestroyed || endTextEditing())),
    openNextText: () => leaveFor("text", async () => goToNextText.run(editor.getState())),
    moveToCell: address.cell && ((step) => leaveFor("text", () => moveToCell(step))),
    followArrow: address.cell && ((arrow) => leaveFor("text", () => followArrow(arrow))),
    pasteCells:
      address.cell &&
      ((pasted) => {
        const cells = copiedCells(pasted);
        if (!cells || !address.cell) return false;
        endTextEditing();
        fillCells(address.sourceId, address.cell, cells).catch(reportFailure);
        return true;
      }),
    pasteAside(data) {
      const place = handlePaste(data, !address.cell && view.state.doc.textContent === "");
      if (!place) return false;
      endTextEditing();
      place().catch(reportFailure);
      return true;
    },
    isStepping,
    stepDocument(direction) {
      const command = direction === "undo" ? undo : redo;
      if (command.enabled?.(editor.getState())) stepDocument(direction).catch(reportFailure);
    },
  });
  const session = new TextSession(view, address, held);

  const pauses = sendAtPauses(() => session.commitSoon());

  // Changes from the document aren't applied during a composition. The view learns of its end slightly after this
  // event.
  view.dom.addEventListener("compositionend", () => setTimeout(() => session.catchUp().catch(reportFailure)));

  const textHeight = () => [...view.dom.children].reduce((sum, line) => sum + line.clientHeight, 0);
  let fittedHeight = textHeight();
  function hasNewHeight(): boolean {
    const [before, now] = [fittedHeight, textHeight()];
    if (!view.composing) fittedHeight = now;
    return Math.abs(now - before) > 2 && Math.max(now, before) > frame.element.clientHeight - 2;
  }

  function isStillEdited(): boolean {
    const { editing, editingCell } = editor.getState();
    if (!address.cell) return editing?.sourceId === address.sourceId;
    return editingCell?.row === address.cell.row && editingCell.col === address.cell.col;
  }

  const open: OpenEditor = {
    changeFont: (change) => view.dispatch(changeFont(view.state, change)),
    changeParagraphs: (patch) => view.dispatch(changeParagraphs(view.state, patch)),
    setLink(link) {
      const { empty, $from } = view.state.selection;
      if (empty && $from.parent.content.size === 0) return false;
      open.changeFont({ link });
      return true;
    },
    hasSelectedText: () => !view.state.selection.empty,
    wordsMeant() {
      const { doc, selection } = view.state;
      const { empty, $from, from, to } = selection;
      return empty ? $from.parent.textContent : doc.textBetween(from, to, "\n");
    },
    focus: () => isCommandAwaited() || focusText(view),
    resume() {
      if (view.isDestroyed || !isStillEdited()) return;
      if (isHoldingTyping()) focusText(view);
      takeEarlyTyping();
    },
  };
  function commit(next: AfterCommit): Promise<void> {
    // Text that is typed after an edit or a save of the person becomes a new step, so that undo stops there. Others may
    // read the text at any time, even in the middle of a word.
    if (next !== "read" && !view.composing) view.dispatch(closeHistory(view.state.tr));
    return session.commit(next === "leave");
  }

  /** Applies the early input, up to a key or a press that ends the editing of this text. */
  function takeEarlyTyping(): void {
    const edited = () => editor.getState().editing ?? editor.getState().editingCell;
    const target = edited();
    while (!isCommandAwaited() && edited() === target) {
      const input = nextHeldTyping();
      if (input === undefined) return;
      takeInput(view, input);
    }
  }
  /** Goes to the slide or to another text, which may take a while if it needs a new row or slide. */
  function leaveFor(next: "text" | "slide", go: () => Promise<unknown>): void {
    holdingKeys(go, next).catch(reportFailure);
  }

  const unregister = registerTransientEdit(commit);
  typing.setState({ open, summary: summaryOf(view.state) });

  return {
    commit,
    placeCaret: (caret: Caret, takesFocus: boolean) => placeCaret(view, caret, frame.onScreen, takesFocus),
    takeEarlyTyping,
    follow(): void {
      view.setProps({});
      session.follow().catch(reportFailure);
    },
    close(): void {
      pauses.stop();
      unregister();
      session.commit().catch(reportFailure);
      view.destroy();
      // Undo and redo stay available until the document reports these steps itself, since their keys may be pressed
      // before.
      editor.setState(({ canUndo, canRedo, typedSteps }) => ({
        canUndo: canUndo || typedSteps.canUndo,
        canRedo: canRedo || typedSteps.canRedo,
        typedSteps: NO_STEPS,
      }));
      if (typing.getState().open === open) typing.setState({ open: null, summary: null });
    },
  };
}
