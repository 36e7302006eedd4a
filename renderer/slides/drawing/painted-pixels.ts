/** Gives an audit small pictures of slides. */
import type { PaintPage } from "../../../pptx-runtime/analysis/index.ts";
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { paintDecodedSlide } from "../../../pptx-runtime/paint/index.ts";
import { orElse } from "../../../shared/index.ts";
import { pageSurface, requireContext } from "./page-surface.ts";
import { prepareSlides } from "./readiness.ts";

/** Calls `look` with a function that paints at once, for which the slides' pictures have to be decoded beforehand. */
export async function seeingSlides<Result>(
  slides: readonly RenderSlide[],
  look: (paint: PaintPage) => Result,
): Promise<Result> {
  const { ready, release } = prepareSlides(slides);
  try {
    await ready;
    return look(paintSmall);
  } finally {
    release();
  }
}

const paintSmall: PaintPage = (slide, width) => {
  const scale = width / slide.widthPx;
  const height = Math.max(1, Math.round(slide.heightPx * scale));
  const ctx = requireContext(new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true }));
  ctx.scale(scale, scale);
  paintDecodedSlide(pageSurface(ctx), slide);
  // Browsers don't give away the pixels of an SVG with foreign content, such as the words of many diagrams.
  const pixels = orElse(() => ctx.getImageData(0, 0, width, height), undefined);
  return pixels && { width, height, rgba: pixels.data };
};
