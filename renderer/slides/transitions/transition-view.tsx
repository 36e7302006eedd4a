import { useMemo } from "react";
import { Film } from "../animations/index.ts";
import { type Passage, transitionPainter } from "./painter.ts";

const DURATION_MS = 600;
const MORPH_DURATION_MS = 800;

interface TransitionViewProps {
  readonly passage: Passage;
  readonly width: number;
  readonly pixelWidth: number;
  readonly onEnd?: (() => void) | undefined;
}

export function TransitionView({ passage, ...film }: TransitionViewProps) {
  const paint = useMemo(() => transitionPainter(passage, film.pixelWidth), [passage, film.pixelWidth]);
  const durationMs = passage.kind === "morph" ? MORPH_DURATION_MS : DURATION_MS;
  return (
    <Film
      {...film}
      slide={passage.to.slide}
      take={passage}
      durationMs={durationMs}
      paint={(ctx, timeMs) => paint(ctx, (1 - Math.cos((Math.PI * timeMs) / durationMs)) / 2)}
    />
  );
}
