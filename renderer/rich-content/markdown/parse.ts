/** Parses a text that grows, without going over its finished blocks again. */
import type { RootContent } from "hast";
import type { Root } from "mdast";
import type { Dialect } from "./dialect.ts";

/** A top-level element. A finished one keeps its identity, and so is not drawn again. */
export interface Block {
  readonly start: number;
  readonly key: string;
  readonly node: RootContent;
}

export interface Parsed {
  readonly blocks: readonly Block[];
  /** The beginning of the text whose blocks no continuation can change. */
  readonly settled: string;
}

/** Link and footnote definitions act on the whole text. */
export const hasDefinitions = (text: string) => text.includes("]:");

/** The line of the last block that follows a blank line, once that line is complete and so has shown what it is. */
function lastBoundary(source: string, tree: Root): number {
  const starts = tree.children.map(({ position }) => source.lastIndexOf("\n", position?.start.offset ?? 0) + 1);
  const isBoundary = (start: number, index: number) =>
    index > 0 &&
    source.includes("\n", start) &&
    /\n[ \t\r]*\n$/.test(source.slice(starts[index - 1], start)) &&
    // The parser looks past indented code for more of it, which bears on the block after.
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
