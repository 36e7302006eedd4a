/** What was said, as a document for other programs. */
import type { ElementContent, Root } from "hast";
import type { MediaPlaces } from "../addresses.ts";
import { layOutMessage } from "../text/message-layout.ts";
import { markdownWithBlocks, words } from "./block-text.ts";
import { withoutLocalAddresses } from "./portable-markdown.ts";
import type { SourceTitles } from "./source-list.ts";

interface ExportedMessage {
  /** Named above it, where there is more than one. */
  readonly speaker?: string;
  /** Markdown, with whatever else a message may hold. */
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

/** Several messages stand under a title, each with its speaker as a heading that keeps to it. */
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

/** As the desktop saves it: Markdown, a Word file in base64, or the HTML that it prints to a PDF. */
export async function exportMessages(format: "md" | "docx" | "pdf", exported: Exported): Promise<string> {
  if (format === "md") return markdownFile(exported);
  const tree = await paperTree(exported);
  if (format === "docx") return (await import("./word-file.ts")).buildWordFile(tree, exported.title);
  return (await import("./print-document.tsx")).buildPrintDocument(tree, exported.title);
}
