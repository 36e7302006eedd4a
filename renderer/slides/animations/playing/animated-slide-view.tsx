import { useMemo } from "react";
import type { RenderSlide } from "../../../../pptx-runtime/pptx-render/portable.ts";
import { useDrawingRevision } from "../../drawing/index.ts";
import { Film } from "./film.tsx";
import { animatedSlidePainter } from "./paint.ts";
import { type AnimationStep, computeAnimationStates } from "./timeline.ts";

interface AnimatedSlideProps {
  readonly slide: RenderSlide;
  readonly steps: readonly AnimationStep[];
  /** So many steps are over. */
  readonly played: number;
  /** The next one is running. */
  readonly playing: boolean;
  readonly width: number;
  readonly pixelWidth: number;
  readonly onStepEnd?: (() => void) | undefined;
}

export function AnimatedSlideView({ steps, played, playing, onStepEnd, ...view }: AnimatedSlideProps) {
  const { slide, pixelWidth } = view;
  const revision = useDrawingRevision(slide);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the revision stands for the pictures and fonts
  const paint = useMemo(() => {
    const animated = new Set(steps.flatMap(({ items }) => items.map(({ item }) => item.sourceId)));
    return animatedSlidePainter(slide, animated, pixelWidth);
  }, [slide, steps, pixelWidth, revision]);
  return (
    <Film
      {...view}
      take={played}
      durationMs={playing ? (steps[played]?.totalMs ?? 0) : undefined}
      paint={(ctx, timeMs) => paint(ctx, computeAnimationStates(steps, played, timeMs, slide.heightPx, slide.widthPx))}
      onEnd={onStepEnd}
    />
  );
}
