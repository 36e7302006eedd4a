/** Lays out text whose rotation differs from that of its shape. It is rotated about the middle of their box. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import { DEFAULT_BODY_INSETS } from "../../../file/index.ts";
import type { TextLayout } from "../../tree/index.ts";
import { contentArea, type TextLayoutInput } from "./content-area.ts";

/**
 * Lays out rotated text. If the rotation is closer to vertical than to horizontal, the text fills a box with exchanged
 * sides. The insets stay on their sides.
 */
export function layoutTextTurned(
  input: TextLayoutInput,
  rotationDeg: number,
  layout: (input: TextLayoutInput) => TextLayout,
): TextLayout {
  const { body, boxWidthPx, boxHeightPx, margins } = input;
  const quarters = Math.ceil(rotationDeg / 90 - 0.5);
  const [w, h] = quarters % 2 === 0 ? [boxWidthPx, boxHeightPx] : [boxHeightPx, boxWidthPx];
  const own: TextLayoutInput = {
    ...input,
    body: { ...body, insets: sidesFrom({ ...DEFAULT_BODY_INSETS, ...body.insets }, quarters) },
    boxWidthPx: w,
    boxHeightPx: h,
    ...(margins && { margins: sidesFrom(margins, quarters) }),
  };
  const area = contentArea(own);
  const [dx, dy] = [area.insets.l - w / 2, area.insets.t - h / 2];
  const [cos, sin] = [Math.cos(rotationDeg * RADIANS_PER_DEGREE), Math.sin(rotationDeg * RADIANS_PER_DEGREE)];
  return {
    ...layout(own),
    insets: contentArea(input).insets,
    turned: {
      x: boxWidthPx / 2 + dx * cos - dy * sin,
      y: boxHeightPx / 2 + dx * sin + dy * cos,
      w: area.width,
      h: area.height,
      rotationDeg,
    },
  };
}

/** The sides of a box as seen by text that is rotated in it clockwise, by a number of quarter turns. */
function sidesFrom({ t, r, b, l }: Sides, quarters: number): Sides {
  const clockwise = [t, r, b, l];
  const side = (at: number) => clockwise[(at + quarters) % 4] ?? 0;
  return { t: side(0), r: side(1), b: side(2), l: side(3) };
}
