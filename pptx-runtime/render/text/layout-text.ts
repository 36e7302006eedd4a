import type { TextBodyModel } from "../../file/index.ts";
import type { TextLayout } from "../tree/index.ts";
import type { TextLayoutInput } from "./frame/content-area.ts";
import { layoutTextHorizontal } from "./frame/horizontal.ts";
import { addInkBounds } from "./frame/ink-bounds.ts";
import { layoutTextRotated } from "./frame/rotated.ts";
import { layoutTextTurned } from "./frame/turned.ts";
import { layoutTextVertical } from "./frame/vertical.ts";

/** Lays out the text of a shape or a table cell in its box. The box never changes: growing it is up to the caller. */
export function layoutText(input: TextLayoutInput): TextLayout {
  const { rotationDeg = 0, body } = input;
  const turn = ((rotationDeg % 360) + 360) % 360;
  // Bent text always fills the box of its shape, whatever its rotation.
  return turn === 0 || body.warp ? layoutLevelText(input) : layoutTextTurned(input, turn, layoutLevelText);
}

function layoutLevelText(input: TextLayoutInput): TextLayout {
  const { vert } = input.body;
  if (vert === "vert" || vert === "vert270") return layoutTextRotated(input, vert);
  if (vert) return layoutTextVertical(input, vert);
  const layout = layoutTextHorizontal(input);
  addInkBounds(layout.lines, input.metrics);
  const { warp } = input.body;
  return warp ? { ...layout, warp } : layout;
}

/** Whether the text is laid out differently in boxes of different height. */
export function dependsOnHeight({ vert, anchor = "top", autofit, numCol = 1 }: TextBodyModel): boolean {
  return vert !== undefined || anchor !== "top" || autofit === "shrink" || numCol > 1;
}
