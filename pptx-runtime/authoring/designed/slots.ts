/** Reads the placeholders for text on a template's page. */
import { nodeIndex } from "../../analysis/index.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";

/** Designs are calculated in px of a page of this size. */
export const DESIGN_SIZE = { w: 1280, h: 720 };

export interface PageSlot {
  readonly id: string;
  readonly type: "title" | "text" | "footer";
  readonly frame: PxRect;
  readonly size: number;
}

const TYPES: ReadonlyMap<string, PageSlot["type"]> = new Map([
  ["title", "title"],
  ["ctrTitle", "title"],
  ["subTitle", "text"],
  ["body", "text"],
  ["ftr", "footer"],
]);
/** The height of an empty line, as a multiple of its text size. */
const EMPTY_LINE = 1.2;

export function pageSlots(slide: RenderSlide): PageSlot[] {
  const scale = DESIGN_SIZE.w / slide.widthPx;
  return [...nodeIndex(slide)].flatMap(([id, node]) => {
    const type = "placeholder" in node ? TYPES.get(node.placeholder ?? "") : undefined;
    if (!type || !("text" in node)) return [];
    const { x, y, w, h } = node.box;
    const size = ((node.text?.lines[0]?.height ?? 0) * scale) / EMPTY_LINE;
    return [{ id, type, frame: { x: x * scale, y: y * scale, w: w * scale, h: h * scale }, size: Math.round(size) }];
  });
}
