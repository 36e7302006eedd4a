/**
 * Moves drawings into the deck's content area. Agents that only know the page's size often place them partly outside.
 */
import { clamp, maxOf, minOf } from "../../../shared/index.ts";
import {
  bottomOf,
  contentArea,
  deepIntersection,
  freeRoom,
  intersectionArea,
  isSideBar,
  liesWithin,
  pageRect,
  rightOf,
  unionRect,
  visibleRects,
  withoutGround,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { boxesOf, boxOf } from "./sent-texts.ts";

/** The maximum distance by which a drawing may leave the content area without being moved, relative to the page. */
const LEEWAY = { x: 0.035, y: 0.03 };
/** A drawing that would have to shrink below this scale stays where it is. */
const MIN_SCALE = 0.4;
/** The share of a drawing's width that must be left beside a bar. */
const MIN_LEFT = 0.6;
/** The overlap up to which two elements only touch each other: its depth in px, and its area in px². */
const GRAZE = { depth: 4, area: 100 };
const MIN_THICKNESS = 10;
/** The maximum size of a mark, relative to the page's shorter side. Marks keep their proportions. */
const MARK = 0.15;

/**
 * The minimum width `w` beside a drawing for running text, relative to the page. If there is less room, the text is
 * above the drawing, and gets the share `h` of the height.
 */
const BESIDE_TEXT = { w: 0.24, h: 0.45 };

interface FreeRoom {
  readonly area: PxRect;
  /**
   * The page's existing elements. Undefined if the area was measured on painted pages, since all of it is free then.
   */
  readonly standing?: readonly PxRect[];
}

/** The free area below a page's title, and the title itself. */
export interface Room extends FreeRoom {
  /** Whether running text takes a part of the area as well. */
  readonly isShared: boolean;
  readonly title?: PxRect | undefined;
}

/** The part of the area without elements of the page itself. */
export function roomBeside(frame: RenderSlide, area: PxRect, isMeasured: boolean): FreeRoom {
  if (isMeasured) return { area };
  const standing = visibleRects(withoutGround(frame, area)).map(thickened);
  const isFree = standing.every((rect) => intersectionArea(rect, area) === 0);
  const free = isFree ? undefined : freeRoom(frame, area, { w: 0, h: 0 }).region;
  return { area: free && free.w > 0 ? contentArea(frame, free) : area, standing };
}

/** Widens thin lines, so that an element on them counts as overlapping. */
function thickened({ x, y, w, h }: PxRect): PxRect {
  const [missingW, missingH] = [w, h].map((side) => Math.max(0, MIN_THICKNESS - side));
  return { x: x - (missingW ?? 0) / 2, y: y - (missingH ?? 0) / 2, w: w + (missingW ?? 0), h: h + (missingH ?? 0) };
}

/** Moves a drawing that leaves the free area back into it as a whole, and shrinks it only as far as necessary. */
export function movedIntoRoom(
  drawn: readonly OpRecord[],
  { area: whole, standing, title, isShared }: Room,
  page: RenderSlide,
): Map<OpRecord, OpRecord> {
  const liesOn = (box: PxRect, other: PxRect) => deepIntersection(box, other, GRAZE.depth, GRAZE.area) !== undefined;
  const isOnTitle = (box: PxRect) => title !== undefined && liesOn(box, title);
  // Elements that end above the content area, such as a mark beside the title, belong to the page's header.
  const boxes = boxesOf(drawn).filter(([, box]) => bottomOf(box) > whole.y || isOnTitle(box));
  const drawing = unionRect(boxes.map(([, box]) => box));
  const { widthPx, heightPx } = page;
  // A drawing that reaches the page's edge, such as a background or a band, was meant for the whole page.
  if (!drawing || !liesWithin(drawing, { x: 0, y: 0, w: widthPx, h: heightPx }, -1)) return new Map();
  const above = standing ? 0 : whole.y - drawing.y;
  const isOut =
    Math.max(whole.x - drawing.x, rightOf(drawing) - rightOf(whole)) > LEEWAY.x * widthPx ||
    Math.max(above, bottomOf(drawing) - bottomOf(whole)) > LEEWAY.y * heightPx ||
    boxes.some(([, box]) => isOnTitle(box) || standing?.some((other) => liesOn(box, other)));
  const isBelowText = isShared && whole.w - drawing.w < BESIDE_TEXT.w * widthPx;
  const forText = isBelowText ? BESIDE_TEXT.h * whole.h : 0;
  const area = { ...whole, y: whole.y + forText, h: whole.h - forText };
  const [byX, byY] = [Math.min(1, area.w / drawing.w), Math.min(1, area.h / drawing.h)];
  if (!isOut || Math.min(byX, byY) < MIN_SCALE) return new Map();
  const x = clamp(drawing.x, area.x, rightOf(area) - byX * drawing.w);
  const y = clamp(drawing.y, area.y, bottomOf(area) - byY * drawing.h);
  return new Map(
    boxes.map(([op, box]) => {
      const [w, h] = isMark(op, box, page)
        ? [Math.min(byX, byY) * box.w, Math.min(byX, byY) * box.h]
        : [byX * box.w, byY * box.h];
      const middle = { x: x + byX * (box.x + box.w / 2 - drawing.x), y: y + byY * (box.y + box.h / 2 - drawing.y) };
      const offset = { x: middle.x - w / 2, y: middle.y - h / 2, cx: w, cy: h };
      return [op, { ...op, offset: rounded(offset) }];
    }),
  );
}

function isMark({ kind }: OpRecord, { w, h }: PxRect, { widthPx, heightPx }: RenderSlide): boolean {
  return kind !== "textbox" && Math.max(w, h) <= MARK * Math.min(widthPx, heightPx);
}

/**
 * Cuts off the part of a drawing that would lie on a bar along the page's side, which agents often don't know of: most
 * belong to the template. A drawing that reaches the page's edge was meant for its whole width.
 */
export function besideBars(op: OpRecord, area: PxRect, slide: RenderSlide): OpRecord {
  const box = op.op === "addElement" ? boxOf(op) : undefined;
  const page = pageRect(slide);
  if (!box || isMark(op, box, slide) || !liesWithin(box, page, -1)) return op;
  const bars = slide.nodes
    .filter((node) => isSideBar(node, page))
    .map((node) => node.box)
    .filter((bar) => intersectionArea(box, bar) > 0 && !liesWithin(box, bar, 0));
  const [atLeft, atRight] = [bars.filter(({ x }) => x <= 1), bars.filter(({ x }) => x > 1)];
  const x = maxOf(
    atLeft.map((bar) => Math.max(rightOf(bar), area.x)),
    box.x,
  );
  const end = minOf(
    atRight.map((bar) => Math.min(bar.x, rightOf(area))),
    rightOf(box),
  );
  const cx = end - x;
  return bars.length > 0 && cx >= MIN_LEFT * box.w ? { ...op, offset: rounded({ x, y: box.y, cx, cy: box.h }) } : op;
}

function rounded(offset: Record<"x" | "y" | "cx" | "cy", number>): Record<string, number> {
  return Object.fromEntries(Object.entries(offset).map(([side, px]) => [side, Math.round(px)]));
}
