/** The part of a box that is available for its text. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { DEFAULT_BODY_INSETS, type TextBodyModel } from "../../../file/index.ts";
import { emuToPx, type MediaResolver, type Viewport } from "../../tree/index.ts";
import type { TextMetrics } from "../metrics.ts";

export interface TextLayoutInput {
  readonly body: TextBodyModel;
  readonly boxWidthPx: number;
  readonly boxHeightPx: number;
  readonly metrics: TextMetrics;
  /** Finds the pictures of bullets. */
  readonly media?: MediaResolver | undefined;
  readonly vp: Viewport;
  /** The margins between the box and the text area of the shape's outline, in pixels. The insets are added to them. */
  readonly margins?: Sides;
  /** The rotation of the text against its box, clockwise. */
  readonly rotationDeg?: number;
  /** Whether the space after the last paragraph is left out, as in table cells. */
  readonly trimEdgeSpacing?: boolean;
}

interface ContentArea {
  insets: Sides;
  /** The width, which is at least 1. */
  width: number;
  height: number;
  /** How much the box is smaller than its insets. The values are zero or negative. */
  lack: { x: number; y: number };
}

export function contentArea({ body, boxWidthPx, boxHeightPx, vp, margins }: TextLayoutInput): ContentArea {
  const inset = (side: keyof Sides) =>
    emuToPx(body.insets?.[side] ?? DEFAULT_BODY_INSETS[side], vp.scale) + (margins?.[side] ?? 0);
  const insets = { l: inset("l"), t: inset("t"), r: inset("r"), b: inset("b") };
  const [roomX, roomY] = [boxWidthPx - insets.l - insets.r, boxHeightPx - insets.t - insets.b];
  const [width, height] = [Math.max(roomX, 1), Math.max(roomY, 1)];
  return { insets, width, height, lack: { x: roomX - width, y: roomY - height } };
}
