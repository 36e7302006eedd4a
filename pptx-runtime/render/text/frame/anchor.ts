import type { TextAnchor } from "../../../file/index.ts";

const ANCHOR_SHARE: Record<TextAnchor, number> = { top: 0, middle: 0.5, bottom: 1 };

/** How far text is moved into the free space. Negative if it overflows. */
export function anchorShift(anchor: TextAnchor, free: number): number {
  return ANCHOR_SHARE[anchor] * free;
}
