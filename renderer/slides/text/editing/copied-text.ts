/** Keeps the format of text that was copied in this window, or in the window of another presentation. */
import { DOMSerializer, Slice } from "prosemirror-model";
import type { EditorState, Transaction } from "prosemirror-state";
import { type EditableParagraph, editableText } from "../../../../pptx-runtime/contract/index.ts";
import { withOrigins } from "../model/paragraphs.ts";
import { schema, toDoc, toParagraph } from "./schema.ts";

const CARRIED = "data-paragraph";

/** Writes the format of each paragraph into the clipboard's HTML, from which other windows read it. */
export const clipboardSerializer = new DOMSerializer(
  {
    ...DOMSerializer.nodesFromSchema(schema),
    paragraph(node) {
      const stated = JSON.stringify(toParagraph(node), (key, value) => (key === "origin" ? undefined : value));
      return ["p", { [CARRIED]: stated }, 0];
    },
  },
  DOMSerializer.marksFromSchema(schema),
);

const textOf = ({ content }: Slice) => content.textBetween(0, content.size, "\n");

/** The text that was last copied in this window. It still refers to the runs of the document. */
let copied: Slice | undefined;

/** Stores the copied text, and returns its plain text for the clipboard. */
export function keepCopied(slice: Slice): string {
  copied = slice;
  return textOf(slice);
}

/** Returns the formatted version of a pasted text. Undefined if it was copied in another program. */
export function copiedSlice(text: string, html: string): Slice | undefined {
  return [copied, parsedSlice(html)].find((slice) => slice && textOf(slice) === text);
}

/** Reads the formatted text from the clipboard's HTML. It is validated, since any program may have written that. */
function parsedSlice(html: string): Slice | undefined {
  const lines = new DOMParser().parseFromString(html, "text/html").querySelectorAll(`p[${CARRIED}]`);
  if (lines.length === 0) return undefined;
  try {
    const stated = Array.from(lines, (line) => JSON.parse(line.getAttribute(CARRIED) ?? ""));
    const paragraphs = editableText.shape.paragraphs.parse(stated).map(withoutJumps);
    return new Slice(toDoc(withOrigins(paragraphs)).content, 1, 1);
  } catch {
    return undefined;
  }
}

/** Removes links to slides, since their numbers refer to other slides in this presentation. */
function withoutJumps({ format, runs }: EditableParagraph): EditableParagraph {
  const linkOf = ({ link }: EditableParagraph["runs"][number]["look"]) => (link?.kind === "slide" ? null : link);
  return { format, runs: runs.map((run) => ({ ...run, look: { ...run.look, link: linkOf(run.look) } })) };
}

/**
 * Pastes text whose paragraphs keep their formats. The first one is joined with the paragraph at the caret, and only
 * keeps its format if all text of that paragraph is replaced.
 */
export function pasteSlice({ selection, tr }: EditorState, slice: Slice): Transaction {
  const { $from, $to } = selection;
  const isAllReplaced = $from.parentOffset === 0 && $to.parentOffset === $to.parent.content.size;
  const { firstChild, childCount } = slice.content;
  tr.replaceSelection(slice);
  if (firstChild && childCount > 1 && isAllReplaced) tr.setNodeMarkup($from.before(), null, firstChild.attrs);
  return tr;
}
