/** Parses a growing text without repeating that for its finished blocks. */
import type { RootContent } from "hast";
import type { Root } from "mdast";
import type { Dialect } from "./dialect.ts";

/** A top-level element. A finished block keeps its identity, so it isn't rendered again. */
export interface Block {
  readonly start: number;
  readonly key: string;
  readonly node: RootContent;
}

export interface Parsed {
  readonly blocks: readonly Block[];
  /** The beginning of the text, whose blocks can't change any more. */
  readonly settled: string;
}

/** Link and footnote definitions affect the whole text. */
export const hasDefinitions = (text: string) => text.includes("]:");

/** The start of the last block after an empty line, as soon as its first line is complete and determines its type. */
function lastBoundary(source: string, tree: Root): number {
  const starts = tree.children.map(({ position }) => source.lastIndexOf("\n", position?.start.offset ?? 0) + 1);
  const isBoundary = (start: number, index: number) =>
    index > 0 &&
    source.includes("\n", start) &&
    /\n[ \t\r]*\n$/.test(source.slice(starts[index - 1], start)) &&
    // Indented code can continue after empty lines, which affects the next block.
    !/^( {4}| {0,3}\t)/.test(source.slice(starts[index - 1], start));
  return starts.findLast(isBoundary) ?? 0;
}

export function parseMarkdown(text: string, dialect: Dialect, earlier?: Parsed): Parsed {
  const from = earlier && text.startsWith(earlier.settled) ? earlier.settled.length : 0;
  const source = text.slice(from);
  const tree = dialect.parse(source);
  const boundary = lastBoundary(source, tree);
  const blocks = earlier?.blocks.filter(({ start }) => start < from) ?? [];
  let start = from;
  for (const node of dialect.toHtmlTree(tree).children) {
    if (node.type === "text" && !node.value.trim()) continue;
    if (node.position?.start.offset !== undefined) start = from + node.position.start.offset;
    blocks.push({ start, key: String(blocks.length), node });
  }
  return { blocks, settled: text.slice(0, from + boundary) };
}
