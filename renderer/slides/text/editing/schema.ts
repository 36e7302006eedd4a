/** The schema of the editor's document. All text has exactly one `run` mark. */
import { type Mark, type Node, Schema } from "prosemirror-model";
import type { Paragraph, ParagraphFormat, Run, RunStyle } from "../model/paragraphs.ts";
import { cssSize, runCss } from "./run-look.ts";

interface ParagraphAttrs {
  readonly origin: number;
  readonly format: ParagraphFormat;
  /** The style of text that is typed into the paragraph while it is empty. */
  readonly blank: RunStyle;
}

export const schema = new Schema({
  nodes: {
    doc: { content: "paragraph+" },
    paragraph: {
      content: "inline*",
      whitespace: "pre",
      attrs: { origin: { default: 0 }, format: { default: {} }, blank: { default: null } },
      toDOM: () => ["p", 0],
    },
    text: { group: "inline" },
    lineBreak: { group: "inline", inline: true, selectable: false, leafText: () => "\n", toDOM: () => ["br"] },
    field: {
      group: "inline",
      inline: true,
      selectable: false,
      attrs: { field: {}, text: {} },
      leafText: ({ attrs }) => attrs.text,
      toDOM: ({ attrs }) => ["span", attrs.text],
    },
  },
  marks: {
    run: {
      attrs: { origin: {}, look: {} },
      // The outer element gives the line the same height as on the slide, whatever the font is.
      toDOM: ({ attrs: { look } }) => [
        "span",
        { "data-run": "", style: `font-size: ${cssSize(look.fontSize)}` },
        ["span", { style: runCss(look) }, 0],
      ],
    },
  },
});

export function markOf({ origin, look }: RunStyle): Mark {
  return schema.marks.run.create({ origin, look });
}

export function styleIn([mark]: readonly Mark[]): RunStyle | undefined {
  return mark && { origin: mark.attrs.origin, look: mark.attrs.look };
}

export function attrsOf({ attrs }: Node): ParagraphAttrs {
  return { origin: attrs.origin, format: attrs.format, blank: attrs.blank };
}

/** The nodes of a run. Line feeds become line breaks. */
export function inlineNodes({ text, field, ...style }: Run): Node[] {
  const marks = [markOf(style)];
  if (field) return [schema.nodes.field.create({ field, text }, null, marks)];
  const pieces = text.split(/([\n\v])/).filter(Boolean);
  return pieces.map((piece) =>
    /[\n\v]/.test(piece) ? schema.nodes.lineBreak.create(null, null, marks) : schema.text(piece, marks),
  );
}

export function toDoc(paragraphs: readonly Paragraph[]): Node {
  const nodes = paragraphs.map(({ origin, format, runs }) => {
    const blank = { origin: runs[0]?.origin, look: runs[0]?.look };
    return schema.nodes.paragraph.create({ origin, format, blank }, runs.flatMap(inlineNodes));
  });
  return schema.nodes.doc.create(null, nodes);
}

export function toParagraph(node: Node): Paragraph {
  const { origin, format, blank } = attrsOf(node);
  const runs = node.children.map((child) => ({
    text: child.textContent,
    field: child.attrs.field,
    ...(styleIn(child.marks) ?? blank),
  }));
  return { origin, format, runs: runs.length > 0 ? runs : [{ text: "", ...blank }] };
}

export function fromDoc(doc: Node): Paragraph[] {
  return doc.children.map(toParagraph);
}
