/** Tells whether a part of an element is visible, and whether an element hides the page behind it. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { SlideSize } from "../package/index.ts";
import type { ShapeElement } from "./records/elements.ts";
import type { EmuRect } from "./records/geometry.ts";
import type { StrokeModel } from "./records/paint.ts";

const INVISIBLE_COLOR = /^(?:none|#?[0-9a-f]{6}00)$/i;

export function strokeInvisible(stroke: StrokeModel | undefined): boolean {
  if (!stroke || stroke.width === 0 || stroke.fill.type === "none") return true;
  return stroke.fill.type === "solid" && INVISIBLE_COLOR.test(stroke.fill.color);
}

export function hasVisibleText({ text }: ShapeElement): boolean {
  return text?.paragraphs.some(({ runs }) => runs.some((run) => run.text.trim() !== "")) ?? false;
}

const COVER_TOL = 2 * EMU_PER_PX;

/** Whether a rectangle reaches all edges of the page. Its area must not exceed `maxArea`, relative to the page. */
export function coversPage({ x, y, cx, cy }: EmuRect, page: SlideSize, maxArea: number): boolean {
  const reachesEdges = Math.max(x, y, page.cx - x - cx, page.cy - y - cy) <= COVER_TOL;
  return reachesEdges && cx * cy <= page.cx * page.cy * maxArea;
}
