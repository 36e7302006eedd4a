/** Rich blocks as Markdown, for a document that is read away from the page. */
import { fileNameOf } from "../../../shared/index.ts";
import type { RichBlock } from "../blocks/records.ts";
import type { MessageLayout } from "../text/message-layout.ts";
import { redactSensitiveText } from "../text/redact.ts";

/** What somebody wrote stays words, and keeps to its line. */
export const words = (text: string | number) =>
  String(text)
    .replace(/\s+/g, " ")
    .replace(/[\\`*_[\]<>#|~$]/g, "\\$&");
/** Each line of a plain text as a line of Markdown. */
export const markdownOfText = (text: string) => text.trim().split("\n").map(words).join("  \n");
const bold = (text: string | undefined) => text?.trim() && `**${words(text.trim())}**`;
export const markdownPicture = (url: string, alt = "") =>
  `![${words(alt)}](<${url.replace(/[<>\n]/g, encodeURIComponent)}>)`;

/** Sound and widgets have nothing to print but their names. */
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

/** A message's text with its blocks in their places. Surfaces are forms, which no document holds. */
export function markdownWithBlocks({ text, inserts }: MessageLayout): string {
  return inserts.reduceRight((whole, insert) => {
    if (insert.kind !== "blocks") return whole;
    const parts = insert.blocks.flatMap(partsOf).filter((part) => part?.trim());
    const added = redactSensitiveText(parts.join("\n\n"));
    return `${whole.slice(0, insert.offset)}\n\n${added}\n\n${whole.slice(insert.offset)}`;
  }, text);
}
