import { type ClipRegion, COMBINE_MODES, combineClipRegions, EMPTY_SHAPE } from "../clip.ts";
import { rectangle } from "../outline.ts";
import { leniently, type Reader } from "../reader.ts";
import { parseEmfPlusPath, readRect } from "./values.ts";

const [NODE_RECT, NODE_PATH, NODE_EMPTY, NODE_INFINITE] = [0x10000000, 0x10000001, 0x10000002, 0x10000003];
const MAX_DEPTH = 64;

/** A tree of shapes and the ways they combine, worked out to a clip in world units. */
export function parseRegionNode(data: Reader, depth = 0): ClipRegion {
  if (depth > MAX_DEPTH) throw new RangeError("The region is nested too deeply");
  const type = data.u32();
  const mode = COMBINE_MODES[type];
  if (mode) return combineClipRegions(parseRegionNode(data, depth + 1), parseRegionNode(data, depth + 1), mode);
  if (type === NODE_INFINITE) return undefined;
  if (type === NODE_RECT) return [{ outline: rectangle(readRect(data)), fillRule: "evenodd" }];
  if (type === NODE_PATH) {
    const path = data.take(data.i32());
    const outline = leniently(() => parseEmfPlusPath(path));
    return [outline ? { outline, fillRule: "evenodd" } : EMPTY_SHAPE];
  }
  if (type !== NODE_EMPTY) console.warn(`parseRegionNode: unknown node type 0x${type.toString(16)}`);
  return [EMPTY_SHAPE];
}
