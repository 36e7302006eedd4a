/** Measures whether the text of a frame fits into it. */
import type { PxRect } from "../render/index.ts";
import { positionedTextBounds, type TextNode, visualBounds } from "./text-bounds.ts";

const OVERFLOW_TOLERANCE_PX = 0.5;

interface BoxPx {
  readonly x: number;
  readonly y: number;
  readonly cx: number;
  readonly cy: number;
}

export interface TextMeasurement {
  readonly fits: boolean;
  readonly lineCount: number;
  readonly fontScale: number;
  readonly textBoundsPx: PxRect;
  readonly boxPx: BoxPx;
  /** The box without its insets. */
  readonly contentBoxPx: BoxPx;
  /** The distances by which the text exceeds the content box, which are never negative. */
  readonly overflowPx: Readonly<Record<"left" | "right" | "top" | "bottom", number>>;
}

export function measureText(node: TextNode): TextMeasurement {
  const visual = visualBounds(node);
  const bounds = positionedTextBounds(node, visual);
  if (!bounds) throw new Error("Text boundaries cannot be measured for this element.");

  const { box } = node;
  const { insets, lines, fontScale } = node.text;
  const content = {
    x: box.x + insets.l,
    y: box.y + insets.t,
    cx: Math.max(0, box.w - insets.l - insets.r),
    cy: Math.max(0, box.h - insets.t - insets.b),
  };
  const beyond = (distance: number) => Math.max(0, distance - visual.inkEpsilonPx);
  const overflowPx = {
    left: beyond(content.x - bounds.x),
    right: beyond(bounds.x + bounds.w - content.x - content.cx),
    top: beyond(content.y - bounds.y),
    bottom: beyond(bounds.y + bounds.h - content.y - content.cy),
  };
  const overflows = Object.values(overflowPx);
  if (!overflows.every(Number.isFinite)) throw new Error("Text measurement produced non-finite boundaries.");

  return {
    fits: overflows.every((overflow) => overflow <= OVERFLOW_TOLERANCE_PX),
    lineCount: lines.length,
    fontScale,
    textBoundsPx: bounds,
    boxPx: { x: box.x, y: box.y, cx: box.w, cy: box.h },
    contentBoxPx: content,
    overflowPx,
  };
}
