/** Separates the text of a message from the blocks and surfaces within it. */
import { parsedJson } from "../../../shared/index.ts";
import { type BlockOf, type RichBlock, RichFenceSchema } from "../blocks/records.ts";
import { findPayloads, PAYLOAD_START, replaceMarkedJsonPayloads } from "./payloads.ts";
import { redactSensitiveText } from "./redact.ts";

const RICH_FENCE = "```cc_rich";

export type Insert = { readonly offset: number } & (
  | { readonly kind: "blocks"; readonly blocks: readonly RichBlock[] }
  | { readonly kind: "surfaces"; readonly payloadIndex: number }
  | { readonly kind: "arriving" }
);

export interface MessageLayout {
  /** The Markdown text, in which secrets are masked. */
  readonly text: string;
  /** The inserts in the order of their offsets in `text`. */
  readonly inserts: readonly Insert[];
  /** Complete payloads as JSON. */
  readonly payloads: readonly string[];
}

/** The start of an unfinished block or payload, which must not be shown as text. */
function startOfUnfinished(text: string): number | undefined {
  const opening = /```cc_rich\s*(\n|$)|<a2ui-json>\s*$/.exec(text);
  return opening?.index;
}

function withoutHalfMarker(text: string): string {
  const line = text.slice(text.lastIndexOf("\n") + 1).trimStart();
  if (line.length > "```".length && RICH_FENCE.startsWith(line)) return text.slice(0, -line.length);
  const tag = text.lastIndexOf("<");
  return tag >= 0 && PAYLOAD_START.startsWith(text.slice(tag)) ? text.slice(0, tag) : text;
}

/** A stopped turn can end within a fence. A blank line means that ordinary text follows, which must remain visible. */
function withFenceClosed(text: string): string {
  const last = text.slice(text.lastIndexOf("```")).trimEnd();
  return /^```cc_rich(\s*\n|$)/.test(last) && !last.includes("\n\n") ? `${text}\n\n\`\`\`` : text;
}

const readable = (text: string) => redactSensitiveText(replaceMarkedJsonPayloads(text, "\n\n"));

export function layOutMessage(
  content: string,
  { parseRichContent, isStreaming }: { readonly parseRichContent?: boolean; readonly isStreaming?: boolean },
): MessageLayout {
  const { cleanText, placements } = extractRichBlocks(isStreaming ? content : withFenceClosed(content));
  const cut = isStreaming ? startOfUnfinished(cleanText) : undefined;
  const source = isStreaming ? withoutHalfMarker(cleanText.slice(0, cut)) : cleanText;
  const text = readable(source);
  if (!parseRichContent) return { text, inserts: [], payloads: [] };

  const offsetOf = (at: number) => (text === source ? at : readable(source.slice(0, at)).length);
  const found = findPayloads(source);
  const payloads = found.flatMap(({ json }) => json ?? []);
  const inserts: Insert[] = [
    ...placements.map(
      ({ contentOffset, blocks }): Insert => ({ kind: "blocks", offset: offsetOf(contentOffset), blocks }),
    ),
    ...found
      .slice(0, payloads.length)
      .map(({ start }, payloadIndex): Insert => ({ kind: "surfaces", offset: offsetOf(start), payloadIndex })),
  ].sort((a, b) => a.offset - b.offset);
  if (isStreaming && (cut !== undefined || found.length > payloads.length)) {
    inserts.push({ kind: "arriving", offset: text.length });
  }
  return { text, inserts, payloads };
}

/** The text of a message without its blocks and surfaces. */
export function plainMessageText(content: string): string {
  return replaceMarkedJsonPayloads(extractRichBlocks(withFenceClosed(content)).cleanText, "").trim();
}

/** The audio blocks of a message in their order. */
export function audioBlocksIn(content: string): BlockOf<"audio">[] {
  const blocks = extractRichBlocks(content).placements.flatMap((placement) => placement.blocks);
  return blocks.filter((block) => block.kind === "audio");
}

interface RichPlacement {
  /** The offset in the text without the fences. */
  readonly contentOffset: number;
  readonly blocks: readonly RichBlock[];
}

/** Extracts the blocks from a text. If an id occurs repeatedly, the first one counts. */
function extractRichBlocks(text: string): { cleanText: string; placements: RichPlacement[] } {
  const placements: RichPlacement[] = [];
  const seen = new Set<string>();
  let removed = 0;
  const cleanText = text.replace(/```cc_rich\s*\n([\s\S]*?)\n[ \t]*```/g, (fence, body: string, start: number) => {
    const stated = RichFenceSchema.safeParse(parsedJson(body)).data?.blocks ?? [];
    const blocks = stated.filter(({ id }) => !seen.has(id) && seen.add(id));
    if (blocks.length > 0) placements.push({ contentOffset: start - removed, blocks });
    removed += fence.length;
    return "";
  });
  return { cleanText, placements };
}
