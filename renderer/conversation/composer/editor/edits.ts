import { closeHistory, redo, undo } from "prosemirror-history";
import type { Fragment } from "prosemirror-model";
import { type Command, type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { composerTextOf, contentOf, positionalText } from "./document.ts";

export const HISTORY_KEYS: Readonly<Record<string, Command>> = { "Mod-z": undo, "Shift-Mod-z": redo, "Mod-y": redo };

/** Replaces a range, and puts the caret after the new content. */
export function replaceRange(state: EditorState, from: number, to: number, content: Fragment): Transaction {
  const tr = state.tr.replaceWith(from, to, content);
  return tr.setSelection(TextSelection.create(tr.doc, from + content.size)).scrollIntoView();
}

export function replaceSelection(state: EditorState, text: string): Transaction {
  return replaceRange(state, state.selection.from, state.selection.to, contentOf(text));
}

/** Adds a text on a line of its own. Whoever is typing goes on where they were. */
export function appendLine({ doc, selection, tr }: EditorState, text: string): Transaction {
  const end = doc.content.size;
  if (end === 0 || text === "") return tr.insert(end, contentOf(text));
  tr.insert(end, contentOf(`\n${text}`));
  return tr.setSelection(TextSelection.create(tr.doc, selection.anchor, selection.head));
}

/**
 * Selects everything as a text selection, because Backspace and Delete have no effect on the library's own "select
 * all". The next edit becomes an undo step of its own, however soon it comes.
 */
export const selectAll: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(closeHistory(tr.setSelection(TextSelection.create(doc, 0, doc.content.size))));
  return true;
};

/** Removes a chip and the space that separated it, and leaves the rest of the draft as it is. */
export function removeToken(state: EditorState, at: number): Transaction {
  const text = positionalText(state.doc);
  const takesBlank = text[at + 1] === " " && (at === 0 || /\s/.test(text.charAt(at - 1)));
  return replaceRange(state, at, at + (takesBlank ? 2 : 1), contentOf(""));
}

/** Deletes text before the caret, which was inserted last, until the draft fits the limit. */
export function cutToLength(state: EditorState, maxLength: number): Transaction | undefined {
  const excess = composerTextOf(state.doc.content).length - maxLength;
  if (excess <= 0) return undefined;
  const end = state.selection.head >= excess ? state.selection.head : state.doc.content.size;
  const start = Math.max(0, end - excess);
  const splitsPair = /[\udc00-\udfff]/.test(positionalText(state.doc).charAt(start));
  return state.tr.delete(splitsPair ? start - 1 : start, end);
}
