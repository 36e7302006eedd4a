import { closeHistory, redo, undo } from "prosemirror-history";
import type { Fragment } from "prosemirror-model";
import { type Command, type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { composerTextOf, contentOf, positionalText } from "./document.ts";

export const HISTORY_KEYS: Readonly<Record<string, Command>> = { "Mod-z": undo, "Shift-Mod-z": redo, "Mod-y": redo };

/** The caret goes behind what is put in. */
export function replaceRange(state: EditorState, from: number, to: number, content: Fragment): Transaction {
  const tr = state.tr.replaceWith(from, to, content);
  return tr.setSelection(TextSelection.create(tr.doc, from + content.size)).scrollIntoView();
}

export function replaceSelection(state: EditorState, text: string): Transaction {
  return replaceRange(state, state.selection.from, state.selection.to, contentOf(text));
}

/**
 * As a stretch of text: the library's own "all" is a selection that Backspace and Delete leave alone. What is done to it
 * next is undone by itself, however soon after the last key it came.
 */
export const selectAll: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(closeHistory(tr.setSelection(TextSelection.create(doc, 0, doc.content.size))));
  return true;
};

/** Takes a chip away with the blank that set it off, and leaves the rest of the draft as it is. */
export function removeToken(state: EditorState, at: number): Transaction {
  const text = positionalText(state.doc);
  const takesBlank = text[at + 1] === " " && (at === 0 || /\s/.test(text.charAt(at - 1)));
  return replaceRange(state, at, at + (takesBlank ? 2 : 1), contentOf(""));
}

/** Cuts what was just put in before the caret until the whole fits. */
export function cutToLength(state: EditorState, maxLength: number): Transaction | undefined {
  const excess = composerTextOf(state.doc.content).length - maxLength;
  if (excess <= 0) return undefined;
  const end = state.selection.head >= excess ? state.selection.head : state.doc.content.size;
  const start = Math.max(0, end - excess);
  const splitsPair = /[\udc00-\udfff]/.test(positionalText(state.doc).charAt(start));
  return state.tr.delete(splitsPair ? start - 1 : start, end);
}
