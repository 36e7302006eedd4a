/** The editor for the text of a shape. It shows the formats that the text will have in the file. */
import { baseKeymap } from "prosemirror-commands";
import { history, redo, undo } from "prosemirror-history";
import { keydownHandler } from "prosemirror-keymap";
import { Fragment, type Node, Schema, Slice } from "prosemirror-model";
import { EditorState, Plugin, Selection } from "prosemirror-state";
import { Decoration, DecorationSet, EditorView } from "prosemirror-view";
import type { CSSProperties } from "react";
import { MAX_CELL_TEXT, retypedText } from "../../../../shared/workbook/index.ts";
import { paragraphStyle, runStyle, type ShapeParagraph } from "../../../sheet-drawings/index.ts";

const schema = new Schema({
  nodes: {
    doc: { content: "line+" },
    line: { content: "text*", toDOM: () => ["p", 0], parseDOM: [{ tag: "p" }] },
    text: {},
  },
});

const linesOf = (text: string) =>
  text.split(/\r\n?|\n/).map((line) => schema.node("line", null, line ? [schema.text(line)] : []));
const textIn = (content: Fragment) => content.textBetween(0, content.size, "\n");
const cssOf = (style: CSSProperties) => Object.assign(new Option().style, style).cssText;

function looksOf(doc: Node, earlier: readonly ShapeParagraph[]): DecorationSet {
  const looks: Decoration[] = [];
  const lineLooks: CSSProperties[] = [];
  let at = 0;
  for (const paragraph of retypedText(earlier, textIn(doc.content))) {
    lineLooks.push(paragraphStyle(paragraph));
    at++;
    for (const run of paragraph.runs) {
      for (const [index, words] of run.text.split("\n").entries()) {
        if (index > 0) {
          lineLooks.push(paragraphStyle(paragraph));
          at += 2;
        }
        const style = runStyle(run);
        // An empty line has no text to format. Its own format applies to the first word of an input method.
        if (doc.child(lineLooks.length - 1).childCount === 0) Object.assign(lineLooks.at(-1) ?? {}, style);
        else if (words)
          looks.push(Decoration.inline(at, at + words.length, { style: cssOf(style) }, { inclusiveEnd: true }));
        at += words.length;
      }
    }
    at++;
  }
  doc.forEach((line, start, index) => {
    looks.push(Decoration.node(start, start + line.nodeSize, { style: cssOf(lineLooks[index] ?? {}) }));
  });
  return DecorationSet.create(doc, looks);
}

const noLongerThanSaved = new Plugin({
  filterTransaction: ({ doc }, before) =>
    doc.content.size <= before.doc.content.size || textIn(doc.content).length <= MAX_CELL_TEXT,
});

interface Options {
  readonly text: string;
  readonly placeholder: string | undefined;
  readonly label: string;
  /** The paragraphs before the text was edited, with their formats. */
  readonly earlier: () => readonly ShapeParagraph[];
  readonly onChange: () => void;
}

export interface ShapeTextView {
  readonly isComposing: () => boolean;
  readonly text: () => string;
  /** Replaces the text after it was changed elsewhere. */
  readonly show: (text: string) => void;
  /** Inserts text at the caret. */
  readonly type: (text: string) => void;
  readonly focus: () => void;
  readonly close: () => void;
}

export function openShapeText(mount: HTMLElement, options: Options): ShapeTextView {
  const { label, placeholder, earlier, onChange } = options;
  const startWith = (text: string) => {
    const doc = schema.node("doc", null, linesOf(text));
    return EditorState.create({ doc, selection: Selection.atEnd(doc), plugins: [history(), noLongerThanSaved] });
  };
  const state = startWith(options.text);
  let looks = looksOf(state.doc, earlier());
  const view: EditorView = new EditorView(
    { mount },
    {
      state,
      attributes: { role: "textbox", "aria-multiline": "true", "aria-label": label, spellcheck: "false" },
      decorations({ doc }) {
        if (!placeholder || doc.content.size > 2) return looks;
        return looks.add(doc, [Decoration.node(0, 2, { "data-placeholder": placeholder })]);
      },
      dispatchTransaction(tr) {
        const next = view.state.apply(tr);
        // A word that is being composed with an input method must not be rendered again.
        looks = view.composing ? looks.map(tr.mapping, next.doc) : looksOf(next.doc, earlier());
        view.updateState(next);
        if (tr.docChanged) onChange();
      },
      handleKeyDown: keydownHandler({
        ...baseKeymap,
        "Shift-Enter": baseKeymap.Enter ?? (() => false),
        "Mod-z": undo,
        "Mod-y": redo,
        "Shift-Mod-z": redo,
      }),
      handlePaste(_, event) {
        view.pasteText(event.clipboardData?.getData("text/plain") ?? "", event);
        return true;
      },
      clipboardTextParser: (text) => new Slice(Fragment.from(linesOf(text)), 1, 1),
      clipboardTextSerializer: ({ content }) => textIn(content),
      handleDOMEvents: {
        beforeinput(_, event) {
          if (!event.inputType.startsWith("history")) return false;
          event.preventDefault();
          return (event.inputType === "historyUndo" ? undo : redo)(view.state, view.dispatch);
        },
        compositionend() {
          setTimeout(() => {
            if (view.isDestroyed) return;
            view.dispatch(view.state.tr);
            onChange();
          });
          return false;
        },
      },
    },
  );
  return {
    isComposing: () => view.composing,
    text: () => textIn(view.state.doc.content),
    show(text) {
      const next = startWith(text);
      looks = looksOf(next.doc, earlier());
      view.updateState(next);
    },
    type: (text) => view.dispatch(view.state.tr.insertText(text)),
    focus: () => view.focus(),
    close: () => view.destroy(),
  };
}
