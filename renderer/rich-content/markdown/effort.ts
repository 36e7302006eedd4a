/**
 * How much of a text the page reads and draws. The parser goes over some texts again and again, so that one of a few
 * hundred kilobytes would take it hours: long ones are read by a worker, for as long as a person waits.
 */
import type { Nodes, Root } from "mdast";

/** Reading so much takes no time that anybody notices, whatever it is. */
export const READ_AT_ONCE = 20_000;
export const READING_MS = 10_000;

const MAX_NODES = 50_000;
/** Each level is a call within a call, for whoever draws it and for the browser that lays it out. */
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
