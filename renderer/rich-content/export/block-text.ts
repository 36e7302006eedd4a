/** Converts rich blocks to Markdown for exported documents. */
import { fileNameOf } from "../../../shared/index.ts";
import type { RichBlock } from "../blocks/records.ts";
import type { MessageLayout } from "../text/message-layout.ts";
import { redactSensitiveText } from "../text/redact.ts";

/** Escapes a text, so that it has no Markdown syntax and stays on one line. */
export const words = (text: string | number) =>
  String(text)
    .replace(/\s+/g, " ")
    .replace(/[\\`*_[\]<>#|~$]/g, "\\$&");
/** Converts each line of a plain text to a line of Markdown. */
export const markdownOfText = (text: string) => text.trim().split("\n").map(words).join("  \n");
const bold = (text: string | undefined) => text?.trim() && `**${words(text.trim())}**`;
export const markdownPicture = (url: string, alt = "") =>
  `![${words(alt)}](<${url.replace(/[<>\n]/g, encodeURIComponent)}>)`;

/** Audio and widgets are represented by their names. */
function partsOf(block: RichBlock): (string | undefined)[] {
  switch (block.kind) {
    case "card":
      return [
        bold(block.title),
        block.bodyMarkdown,
        block.fields.map(({ label, value }) => `- ${words(label)}：${words(value)}`).join("\n"),
      ];
    case "checklist":
      return [
        bold(block.title),
        block.items.map(({ text, checked }) => `- [${checked ? "x" : " "}] ${words(text)}`).join("\n"),
      ];
    case "diff":
      return [bold(block.title), `~~~~diff\n${block.diff}\n~~~~`];
    case "media_gallery":
      return [
        bold(block.title),
        ...block.items.flatMap(({ url, alt, caption }) => [
          markdownPicture(url, alt ?? caption),
          caption && words(caption),
        ]),
      ];
    case "interactive":
      return [
        bold(block.title),
        block.description && words(block.description),
        block.options.map(({ label }) => `- ${words(label)}`).join("\n"),
      ];
    case "audio":
      return [bold(block.title), block.text && words(block.text)];
    case "file":
      return [bold(block.fileName || fileNameOf(block.url))];
    default:
      return [];
  }
}

/**
 * Returns the text of a message with its blocks in their places. Surfaces are left out, since a document can't contain
 * forms.
 */
export function markdownWithBlocks({ text, inserts }: MessageLayout): string {
  return inserts.reduceRight((whole, insert) => {
    if (insert.kind !== "blocks") return whole;
    const parts = insert.blocks.flatMap(partsOf).filter((part) => part?.trim());
    const added = redactSensitiveText(parts.join("\n\n"));
    return `${whole.slice(0, insert.offset)}\n\n${added}\n\n${whole.slice(insert.offset)}`;
  }, text);
}
