/**
 * Limits the effort for rendering texts. The parser reads some texts repeatedly, and could need hours for a few hundred
 * kilobytes. Long texts are therefore parsed by a worker with a time limit.
 */
import type { Nodes, Root } from "mdast";

/** The length up to which any text is parsed without a noticeable delay. */
export const READ_AT_ONCE = 20_000;
export const READING_MS = 10_000;

const MAX_NODES = 50_000;
/** The maximum depth of the tree, since rendering and layout are recursive. */
const MAX_DEPTH = 150;

export function isDrawable(tree: Root): boolean {
  let count = 0;
  let level: readonly Nodes[] = [tree];
  for (let depth = 0; level.length > 0; depth++) {
    count += level.length;
    if (count > MAX_NODES || depth > MAX_DEPTH) return false;
    level = level.flatMap((node) => ("children" in node ? node.children : []));
  }
  return true;
}
