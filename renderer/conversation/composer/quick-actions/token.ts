/** Puts the chip of a quick action into a draft. It stands at the beginning, and there is only one. */
import type { EditorState, Transaction } from "prosemirror-state";
import { LEADING_CHIPS, type QuickAction, quickActionToken } from "../../../../shared/conversation/index.ts";
import { composerTextOf, contentOf } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";

/**
 * Replaces the chip of the quick action, or removes it if `action` is undefined. `typed` is the range of the text that
 * opened the suggestions, which is deleted.
 */
export function chooseQuickAction(
  state: EditorState,
  action: QuickAction | undefined,
  typed?: { readonly start: number; readonly end: number },
): Transaction {
  const tr = typed ? state.tr.delete(typed.start, typed.end) : state.tr;
  const places: number[] = [];
  tr.doc.descendants((node, at) => {
    if (node.type.name === "token" && node.attrs.kind === "quick_action") places.push(at);
  });
  for (const at of places.reverse()) {
    const isFollowedByBlank = tr.doc.textBetween(at + 1, Math.min(at + 2, tr.doc.content.size)) === " ";
    tr.delete(at, at + (isFollowedByBlank ? 2 : 1));
  }
  return (action ? tr.insert(0, contentOf(`${quickActionToken(action)} `)) : tr).scrollIntoView();
}

/** Replaces the draft by a suggested prompt, except for the chips at its beginning. */
export function insertPrompt(state: EditorState, template: string): Transaction {
  const chips = LEADING_CHIPS.exec(composerTextOf(state.doc.content))?.[0] ?? "";
  const start = contentOf(chips).size;
  return replaceRange(state, start, state.doc.content.size, contentOf(chips ? ` ${template}` : template, true));
}
