/** Makes vertical text smaller whose columns don't fit their frame. The layout itself finds no scale for it. */
import { clamp, compact } from "../../../../shared/index.ts";
import type { SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import { type FittingText, targetOf, textNode } from "./fitting-texts.ts";
import { scaleBefore, shrinking } from "./shrink-texts.ts";

const SPILL_PX = 4;
/** The factor between two sizes to try. A column holds whole characters, so the number of columns falls in steps. */
const STEP = 0.95;
const MIN_SCALE = 0.5;

/**
 * The ops that make columns smaller. `before` is the slide with the old words. If a text already overflowed then, it
 * may still do so.
 */
export function columnOps(
  texts: readonly FittingText[],
  slide: SlideModel,
  slideIndex: number,
  draw: (slide: SlideModel) => RenderSlide,
  before: RenderSlide | undefined,
): OpRecord[] {
  return texts.flatMap((fitting) => {
    const { id, text } = fitting.element;
    const spillAt = (fontScale: number) => spillOf(textNode(draw(shrinking(slide, new Set([id]), fontScale)), id));
    const full = spillAt(1);
    const earlier = before && textNode(before, id);
    const least = Math.max(SPILL_PX, earlier ? spillOf(earlier).px : 0);
    let scale = full.px <= least ? 1 : clamp(Math.sqrt(full.share), MIN_SCALE, 1);
    while (scale < 1 && scale > MIN_SCALE && spillAt(scale).px > SPILL_PX) scale *= STEP;
    const fitted = Math.floor(100 * Math.max(scale, MIN_SCALE)) / 100;
    const fontScale = Math.max(fitted, scaleBefore(fitting, earlier?.text) ?? 0);
    if (fontScale === (text?.fontScale ?? 1)) return [];
    const shrinkage = fontScale < 1 ? { fontScale } : undefined;
    return compact({
      op: "setTextBodyProps",
      target: targetOf(fitting, slideIndex),
      props: { autofit: "shrink" },
      shrinkage,
    });
  });
}

/** The length by which the columns exceed their frame, and the share of them that fits into it. */
function spillOf(node: ShapeRenderNode | undefined): { px: number; share: number } {
  const { contentWidth = 0, insets = { l: 0, r: 0 } } = node?.text ?? {};
  const room = Math.max(0, (node?.box.w ?? 0) - insets.l - insets.r);
  return { px: contentWidth - room, share: contentWidth > 0 ? room / contentWidth : 1 };
}
