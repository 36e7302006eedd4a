import { useEffectEvent, useLayoutEffect, useRef } from "react";
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { requireContext } from "../../drawing/index.ts";
import { pixelsOf } from "./paint.ts";

interface FilmProps {
  readonly slide: RenderSlide;
  /** The width in CSS pixels. The canvas itself has `pixelWidth`. */
  readonly width: number;
  readonly pixelWidth: number;
  /** The clock starts anew when this value changes, and only then. */
  readonly take: unknown;
  /** The length of the animation. Without it, a single frame is painted. */
  readonly durationMs: number | undefined;
  /** Paints a frame in the slide's pixels. */
  readonly paint: (ctx: CanvasRenderingContext2D, timeMs: number) => void;
  readonly onEnd?: (() => void) | undefined;
}

/** A canvas with the slide's proportions. It is painted frame by frame, without rendering anything in React. */
export function Film({ slide, width, pixelWidth, take, durationMs, paint, onEnd }: FilmProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const startedAt = useRef(0);
  const end = useEffectEvent(() => onEnd?.());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new take is the reason to start anew
  useLayoutEffect(() => {
    startedAt.current = performance.now();
    if (durationMs === undefined) return;
    // A covered window gets no frames, but its show must go on.
    const timer = setTimeout(end, durationMs);
    return () => clearTimeout(timer);
  }, [take, durationMs]);
  useLayoutEffect(() => {
    const ctx = requireContext(canvas.current?.getContext("2d") ?? null);
    let request = 0;
    const frame = () => {
      const timeMs = Math.min(performance.now() - startedAt.current, durationMs ?? 0);
      ctx.reset();
      ctx.scale(ctx.canvas.width / slide.widthPx, ctx.canvas.height / slide.heightPx);
      paint(ctx, timeMs);
      if (timeMs < (durationMs ?? 0)) request = requestAnimationFrame(frame);
    };
    frame();
    return () => cancelAnimationFrame(request);
  });
  const height = (width * slide.heightPx) / slide.widthPx;
  return <canvas ref={canvas} {...pixelsOf(slide, pixelWidth)} style={{ display: "block", width, height }} />;
}
