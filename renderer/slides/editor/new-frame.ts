import type { RenderSlide } from "../../../pptx-runtime/pptx-render/portable.ts";
import { FIT_WIDTH } from "./store.ts";

/** The frame of a new element in the middle of the slide, as the methods that add one take it. */
export function centeredFrame({ widthPx, heightPx }: RenderSlide, wPx: number, hPx: number) {
  return { xPx: Math.round((widthPx - wPx) / 2), yPx: Math.round((heightPx - hPx) / 2), wPx, hPx, ...FIT_WIDTH };
}
