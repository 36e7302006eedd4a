import { useMemo } from "react";
import { Film, unseenContext } from "../animations/index.ts";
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
  const { durationMs, paint } = useMemo(() => transitionFilm(passage, film.pixelWidth), [passage, film.pixelWidth]);
  return <Film {...film} slide={passage.to.slide} take={passage} durationMs={durationMs} paint={paint} />;
}

interface TransitionFilm {
  readonly pixelWidth: number;
  readonly durationMs: number;
  readonly paint: (ctx: CanvasRenderingContext2D, timeMs: number) => void;
  /** Prepares what the film is painted with, one piece at a time. */
  readonly ahead: readonly (() => unknown)[];
}

const films = new WeakMap<Passage, TransitionFilm>();

export function transitionFilm(passage: Passage, pixelWidth: number): TransitionFilm {
  const known = films.get(passage);
  if (known?.pixelWidth === pixelWidth) return known;
  const durationMs = passage.kind === "morph" ? MORPH_DURATION_MS : DURATION_MS;
  const { paint, ahead } = transitionPainter(passage, pixelWidth);
  const film: TransitionFilm = {
    pixelWidth,
    durationMs,
    paint: (ctx, timeMs) => paint(ctx, (1 - Math.cos((Math.PI * timeMs) / durationMs)) / 2),
    ahead: ahead.map((make) => () => make(unseenContext(passage.to.slide, pixelWidth))),
  };
  films.set(passage, film);
  return film;
}
