/** Whoever lays out a page by its size alone draws over the bars, logos and footers that its deck gives it. */
import { clamp } from "../../../shared/index.ts";
import {
  bottomOf,
  contentArea,
  deepIntersection,
  freeRoom,
  rightOf,
  unionRect,
  visibleRects,
  withoutGround,
} from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderSlide } from "../../render/index.ts";
import { boxOf } from "./sent-texts.ts";

/** Elements may touch what is there. */
const GRAZE = { depth: 4, area: 100 };
/** A drawing that would have to shrink further is better left alone. */
const LEAST_SHARE = 0.6;

interface NewFrame {
  /** What the new page has from its deck, and nothing else. */
  readonly slide: RenderSlide;
  /** Where its content goes, below the title. */
  readonly area: PxRect;
  /** A title that the new page has, too. */
  readonly title?: PxRect | undefined;
}

/** The drawing as a whole moves into the free room, and shrinks no more than that asks for. */
export function clearOfFrame(drawn: readonly OpRecord[], { slide, area, title }: NewFrame): Map<OpRecord, OpRecord> {
  const boxes = new Map(
    drawn.flatMap((op) => {
      const box = boxOf(op);
      return box ? [[op, box] as const] : [];
    }),
  );
  const whole = unionRect([...boxes.values()]);
  // A ground or a band that runs to the page's edge was meant for all of it.
  if (!whole || whole.x <= 0 || whole.y <= 0 || rightOf(whole) >= slide.widthPx || bottomOf(whole) >= slide.heightPx)
    return new Map();
  const inTheWay = [
    ...visibleRects(withoutGround(slide, area)),
    // Titles fill no more than the middle of their frames.
    ...(title ? [{ ...title, y: title.y + title.h / 4, h: title.h / 2 }] : []),
  ];
  const hits = (box: PxRect) => inTheWay.some((rect) => deepIntersection(box, rect, GRAZE.depth, GRAZE.area));
  if (![...boxes.values()].some(hits)) return new Map();

  const room = contentArea(slide, freeRoom(slide, area, { w: 0, h: 0 }).region);
  const [w, h] = [Math.min(whole.w, room.w), Math.min(whole.h, room.h)];
  if (w < LEAST_SHARE * whole.w || h < LEAST_SHARE * whole.h) return new Map();
  const x = clamp(whole.x, room.x, rightOf(room) - w);
  const y = clamp(whole.y, room.y, bottomOf(room) - h);
  const [byX, byY] = [w / whole.w, h / whole.h];
  return new Map(
    [...boxes].map(([op, box]) => {
      const offset = {
        x: Math.round(x + byX * (box.x - whole.x)),
        y: Math.round(y + byY * (box.y - whole.y)),
        cx: Math.round(byX * box.w),
        cy: Math.round(byY * box.h),
      };
      return [op, { ...op, offset }];
    }),
  );
}
