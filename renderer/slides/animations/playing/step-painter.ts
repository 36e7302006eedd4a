import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { animatedSlidePainter } from "./paint.ts";
import { type AnimationStep, computeAnimationStates } from "./timeline.ts";

export interface StepPainter {
  /** Paints the slide after `played` steps, at a moment of the next one. */
  readonly paint: (ctx: CanvasRenderingContext2D, played: number, timeMs: number) => void;
  /** The preparations for the next step, in pieces so small that a key between them isn't kept waiting. */
  readonly ahead: (played: number) => readonly (() => void)[];
}

export function stepPainter(slide: RenderSlide, steps: readonly AnimationStep[], pixelWidth: number): StepPainter {
  const animated = new Set(steps.flatMap(({ items }) => items.map(({ item }) => item.sourceId)));
  const painter = animatedSlidePainter(slide, animated, pixelWidth);
  const statesAt = (played: number, timeMs: number) =>
    computeAnimationStates(steps, played, timeMs, slide.heightPx, slide.widthPx);
  return {
    paint: (ctx, played, timeMs) => painter.paint(ctx, statesAt(played, timeMs)),
    ahead: (played) =>
      (steps[played]?.items ?? []).map(
        ({ item, startMs, endMs }) =>
          () =>
            painter.prepare(item.sourceId, statesAt(played, (startMs + endMs) / 2)),
      ),
  };
}
