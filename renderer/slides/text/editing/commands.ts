/** Transactions on the editor's document for formats and for keys such as Tab. */
import { isHistoryTransaction } from "prosemirror-history";
import { Fragment, type Node, Slice } from "prosemirror-model";
import { type Command, type EditorState, Plugin, type Transaction } from "prosemirror-state";
import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import { isSameJson } from "../../../../shared/index.ts";
import {
  type FontChange,
  reformatted,
  restyled,
  summarize,
  type TextSummary,
  type Written,
} from "../model/formatting.ts";
import { type RunStyle, WIDE_RE } from "../model/paragraphs.ts";
import type { PastedRun } from "./pasted-looks.ts";
import { attrsOf, inlineNodes, markOf, schema, styleIn } from "./schema.ts";
import { wordAt } from "./words.ts";

/** The style of text that would be typed now. */
function typingStyle({ selection: { $from, $to, empty }, storedMarks }: EditorState): RunStyle {
  const marks = storedMarks ?? (empty ? $from.marks() : ($from.marksAcross($to) ?? $from.marks()));
  return styleIn(marks) ?? attrsOf($from.parent).blank;
}

function selectedParagraphs({ doc, selection: { from, to } }: EditorState): [Node, number][] {
  const found: [Node, number][] = [];
  doc.nodesBetween(from, to, (node, at) => {
    found.push([node, at]);
    return false;
  });
  return found;
}

export function summaryOf(state: EditorState): TextSummary {
  const written: Written[] = [];
  const { from, to, empty, $from } = state.selection;
  const textAtCaret = ($from.nodeBefore ?? $from.nodeAfter)?.text ?? "";
  if (!empty) {
    state.doc.nodesBetween(from, to, ({ marks, text = "" }) => {
      const style = styleIn(marks);
      if (style) written.push({ font: style.look, isWide: WIDE_RE.test(text) });
    });
  }
  return summarize(
    written.length > 0 ? written : [{ font: typingStyle(state).look, isWide: WIDE_RE.test(textAtCaret) }],
    selectedParagraphs(state).map(([node]) => attrsOf(node).format),
  );
}

/** Changes all styles within the range. An empty paragraph has a style for typing, which is changed too. */
export function mapStyles(
  tr: Transaction,
  from: number,
  to: number,
  change: (style: RunStyle, text: string) => RunStyle,
): Transaction {
  tr.doc.nodesBetween(from, to, (node, at) => {
    const style = node.isBlock && node.content.size === 0 ? attrsOf(node).blank : styleIn(node.marks);
    const changed = style && change(style, node.text ?? "");
    if (!changed || isSameJson(changed, style)) return;
    if (node.isBlock) tr.setNodeAttribute(at, "blank", changed);
    else tr.addMark(Math.max(at, from), Math.min(at + node.nodeSize, to), markOf(changed));
  });
  return tr;
}

/**
 * Changes the font of the selected text. Without a selection, a link applies to the run at the caret. Other formats
 * apply to the word around the caret, or to what is typed next if there is none.
 */
export function changeFont(state: EditorState, change: FontChange): Transaction {
  const { from, to, $from, empty } = state.selection;
  const apply = (style: RunStyle, text?: string) => restyled(style, change, text);
  if (!empty) return mapStyles(state.tr, from, to, apply);
  const before = $from.parent.childBefore($from.parentOffset);
  const { node, offset } = before.node ? before : $from.parent.childAfter(0);
  if (node && typeof change === "object" && "link" in change) {
    const start = $from.start() + offset;
    return mapStyles(state.tr, start, start + node.nodeSize, apply);
  }
  const word = wordAt($from.parent, $from.parentOffset);
  if (word?.isWord && word.from < $from.parentOffset)
    return mapStyles(state.tr, $from.start() + word.from, $from.start() + word.to, apply);
  return (node ? state.tr : mapStyles(state.tr, from, to, apply)).setStoredMarks([markOf(apply(typingStyle(state)))]);
}

export function changeParagraphs(state: EditorState, patch: ParagraphPatch): Transaction {
  const { tr } = state;
  for (const [node, at] of selectedParagraphs(state))
    tr.setNodeAttribute(at, "format", reformatted(attrsOf(node).format, patch));
  return tr;
}

export const splitParagraph: Command = (state, dispatch) => {
  const blank = typingStyle(state);
  const tr = state.tr.deleteSelection();
  const { $from } = tr.selection;
  tr.setNodeAttribute($from.before(), "blank", blank);
  dispatch?.(tr.split($from.pos).scrollIntoView());
  return true;
};

export const breakLine: Command = (state, dispatch) => {
  dispatch?.(
    state.tr.replaceSelectionWith(schema.nodes.lineBreak.create(null, null, [markOf(typingStyle(state))]), false),
  );
  return true;
};

function isInList({ selection: { $from } }: EditorState): boolean {
  return (attrsOf($from.parent).format.bullet?.type ?? "none") !== "none";
}

/** Removes the bullet at the beginning of a list item. Another Backspace then joins it with the paragraph before. */
export const dropBullet: Command = (state, dispatch) => {
  const { empty, $from } = state.selection;
  if (!empty || $from.parentOffset > 0 || !isInList(state)) return false;
  dispatch?.(changeParagraphs(state, { bullet: "none" }));
  return true;
};

/**
 * Inserts a tab within a line. At the beginning of a paragraph, or for several paragraphs, it changes their level. A
 * negative `indentDelta` always does so.
 */
export function tab(indentDelta: 1 | -1): Command {
  return (state, dispatch) => {
    const { $from, $to } = state.selection;
    const movesLevel = indentDelta < 0 || $from.parentOffset === 0 || !$from.sameParent($to);
    dispatch?.(movesLevel ? changeParagraphs(state, { indentDelta }) : state.tr.insertText("\t"));
    return true;
  };
}

/** Converts pasted text. It takes the format of the text at the caret, except for emphasis such as bold type. */
export function textSlice(state: EditorState, runs: readonly PastedRun[]): Slice {
  const blank = typingStyle(state);
  const attrs = { ...attrsOf(state.selection.$from.parent), blank };
  const lines: Node[][] = [[]];
  for (const { text, look } of runs) {
    for (const [index, piece] of text.split(/\r\n?|\n/).entries()) {
      if (index > 0) lines.push([]);
      lines.at(-1)?.push(...inlineNodes({ text: piece, ...restyled(blank, look) }));
    }
  }
  return new Slice(Fragment.from(lines.map((line) => schema.nodes.paragraph.create(attrs, line))), 1, 1);
}

/**
 * Ensures that all text has a style, including the caret in an empty paragraph: an input method needs the style before
 * it inserts text.
 */
export const keepStyled = new Plugin({
  appendTransaction(transactions, previous, state) {
    const { tr } = state;
    if (transactions.some(({ docChanged }) => docChanged)) {
      const style = typingStyle(previous);
      state.doc.descendants((node, at) => {
        if (node.isInline && node.marks.length === 0) tr.addMark(at, at + node.nodeSize, markOf(style));
        if (node.isBlock && !attrsOf(node).blank) tr.setNodeMarkup(at, null, attrsOf(previous.selection.$from.parent));
      });
      const { $from } = tr.selection;
      // An undo has already restored the paragraph's own style.
      const wasEmptied =
        $from.parent.content.size === 0 &&
        state.doc.content.size < previous.doc.content.size &&
        !transactions.some(isHistoryTransaction);
      if (wasEmptied && previous.doc.resolve($from.pos).parent.content.size > 0)
        tr.setNodeAttribute($from.before(), "blank", style);
    }
    const { parent } = tr.selection.$from;
    if (parent.isTextblock && parent.content.size === 0 && !tr.storedMarks)
      tr.setStoredMarks([markOf(attrsOf(parent).blank)]);
    return tr.docChanged || tr.storedMarksSet ? tr : null;
  },
});
