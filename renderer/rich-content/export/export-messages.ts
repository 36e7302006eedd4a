/** Exports messages as documents for other programs. */
import type { ElementContent, Root } from "hast";
import type { MediaPlaces } from "../addresses.ts";
import { layOutMessage } from "../text/message-layout.ts";
import { markdownWithBlocks, words } from "./block-text.ts";
import { withoutLocalAddresses } from "./portable-markdown.ts";
import type { SourceTitles } from "./source-list.ts";

interface ExportedMessage {
  /** The name above the message. It is only shown if there are several. */
  readonly speaker?: string;
  /** The content as Markdown, with blocks and surfaces. */
  readonly content: string;
}

interface Exported extends MediaPlaces {
  readonly messages: readonly ExportedMessage[];
  readonly title: string;
  readonly sourceTitles?: SourceTitles | undefined;
}

function markdownFile({ messages, title }: Exported): string {
  const parts = messages.map(({ speaker, content }) => {
    const text = withoutLocalAddresses(markdownWithBlocks(layOutMessage(content, { parseRichContent: true }))).trim();
    return speaker ? `**${words(speaker)}**\n\n${text}` : text;
  });
  return `# ${words(title)}\n\n${parts.join("\n\n---\n\n")}\n`;
}

function element(tagName: string, text?: string): ElementContent {
  return { type: "element", tagName, properties: {}, children: text ? [{ type: "text", value: text }] : [] };
}

/** Several messages get a title, and each of them a heading with its speaker. */
async function paperTree({ messages, title, sourceTitles, ...places }: Exported): Promise<Root> {
  const { readPaperTree } = await import("./paper-tree.ts");
  const trees = await Promise.all(messages.map(({ content }) => readPaperTree(content, places, sourceTitles)));
  const children = trees.flatMap((tree, at): Root["children"] => {
    const speaker = messages[at]?.speaker;
    if (!speaker) return tree.children;
    return [at === 0 ? element("h1", title) : element("hr"), element("h6", speaker), ...tree.children];
  });
  return { type: "root", children };
}

/** Returns the content that the desktop saves: Markdown, a Word file as base64, or the HTML for a PDF. */
export async function exportMessages(format: "md" | "docx" | "pdf", exported: Exported): Promise<string> {
  if (format === "md") return markdownFile(exported);
  const tree = await paperTree(exported);
  if (format === "docx") return (await import("./word-file.ts")).buildWordFile(tree, exported.title);
  return (await import("./print-document.tsx")).buildPrintDocument(tree, exported.title);
}
