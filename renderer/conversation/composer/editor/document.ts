/** The editor's document: a single run of text with line breaks, in which chips and blanks can stand. */
import { Fragment, type Node, Schema } from "prosemirror-model";
import { CHIPS } from "../../../../shared/conversation/index.ts";
import { parsePromptTemplate, placeholderText } from "./template.ts";

export const schema = new Schema({
  nodes: {
    doc: { content: "inline*", code: true, marks: "" },
    text: { group: "inline" },
    token: {
      group: "inline",
      inline: true,
      selectable: false,
      attrs: { kind: {}, label: {} },
      leafText: ({ attrs }) => `[[${attrs.kind}:${attrs.label}]]`,
      toDOM: ({ attrs }) => ["span", attrs.label],
    },
    placeholder: {
      group: "inline",
      inline: true,
      selectable: false,
      attrs: { placeholder: {}, typed: { default: null } },
      leafText: ({ attrs }) => placeholderText(attrs.placeholder, attrs.typed),
      toDOM: ({ attrs }) => ["span", placeholderText(attrs.placeholder, attrs.typed)],
    },
  },
});

function nodesOf(text: string): Node[] {
  // Between two pieces of text, the split gives the kind and the name of a chip.
  return text.split(CHIPS).flatMap((piece, index, pieces) => {
    if (index % 3 === 0) return piece ? schema.text(piece) : [];
    return index % 3 === 1 ? schema.nodes.token.create({ kind: piece, label: pieces[index + 1] }) : [];
  });
}

/**
 * Turns a text into the editor's content. Double braces are blanks only in templates: in typed or pasted text they are
 * just text.
 */
export function contentOf(text: string, isTemplate = false): Fragment {
  const lines = text.replace(/\r\n?/g, "\n");
  return Fragment.from(
    (isTemplate ? parsePromptTemplate(lines) : [lines]).flatMap((block) =>
      typeof block === "string" ? nodesOf(block) : schema.nodes.placeholder.create({ placeholder: block }),
    ),
  );
}

/** The text that is sent for this content. */
export function composerTextOf(content: Fragment): string {
  return content.textBetween(0, content.size);
}

/**
 * The document's text with exactly one character per position, so that offsets in the text are positions in the
 * document.
 */
export function positionalText(doc: Node): string {
  return doc.textBetween(0, doc.content.size, "", "\ufffc");
}
