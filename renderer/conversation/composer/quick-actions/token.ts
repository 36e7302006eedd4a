/** The chip of a quick action stands first in the text, and there is one at most. */
import type { EditorState, Transaction } from "prosemirror-state";
import { LEADING_CHIPS, type QuickAction, quickActionToken } from "../../../../shared/conversation/index.ts";
import { composerTextOf, contentOf } from "../editor/document.ts";
import { replaceRange } from "../editor/edits.ts";

/** Without an action there is none any more. `typed` is what asked for it, and goes. */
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

/** A suggested prompt takes the place of all but the chips that the text begins with. */
export function insertPrompt(state: EditorState, template: string): Transaction {
  const chips = LEADING_CHIPS.exec(composerTextOf(state.doc.content))?.[0] ?? "";
  const start = contentOf(chips).size;
  return replaceRange(state, start, state.doc.content.size, contentOf(chips ? ` ${template}` : template, true));
}
