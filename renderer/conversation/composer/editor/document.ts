/** What the editor holds: one run of text with line breaks, and chips and blanks in it. */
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
  // Between the pieces of text stand the kind and the name of each chip.
  return text.split(CHIPS).flatMap((piece, index, pieces) => {
    if (index % 3 === 0) return piece ? schema.text(piece) : [];
    return index % 3 === 1 ? schema.nodes.token.create({ kind: piece, label: pieces[index + 1] }) : [];
  });
}

/** Braces mean blanks only in a template: in what a person types or pastes they are text. */
export function contentOf(text: string, isTemplate = false): Fragment {
  const lines = text.replace(/\r\n?/g, "\n");
  return Fragment.from(
    (isTemplate ? parsePromptTemplate(lines) : [lines]).flatMap((block) =>
      typeof block === "string" ? nodesOf(block) : schema.nodes.placeholder.create({ placeholder: block }),
    ),
  );
}

/** The text that is sent. */
export function composerTextOf(content: Fragment): string {
  return content.textBetween(0, content.size);
}

/** One character for each position, so that offsets into it are positions. */
export function positionalText(doc: Node): string {
  return doc.textBetween(0, doc.content.size, "", "\ufffc");
}
