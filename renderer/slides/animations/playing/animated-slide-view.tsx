import { useMemo } from "react";
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { useDrawingRevision } from "../../drawing/index.ts";
import { Film } from "./film.tsx";
import { stepPainter } from "./step-painter.ts";
import type { AnimationStep } from "./timeline.ts";

interface AnimatedSlideProps {
  readonly slide: RenderSlide;
  readonly steps: readonly AnimationStep[];
  /** How many steps are over. */
  readonly played: number;
  /** Whether the next step is running. */
  readonly playing: boolean;
  readonly width: number;
  readonly pixelWidth: number;
  readonly onStepEnd?: (() => void) | undefined;
}

export function AnimatedSlideView({ steps, played, playing, onStepEnd, ...view }: AnimatedSlideProps) {
  const { slide, pixelWidth } = view;
  const revision = useDrawingRevision(slide);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the revision stands for the pictures and fonts
  const painter = useMemo(() => stepPainter(slide, steps, pixelWidth), [slide, steps, pixelWidth, revision]);
  return (
    <Film
      {...view}
      take={played}
      durationMs={playing ? (steps[played]?.totalMs ?? 0) : undefined}
      paint={(ctx, timeMs) => painter.paint(ctx, played, timeMs)}
      onEnd={onStepEnd}
    />
  );
}
