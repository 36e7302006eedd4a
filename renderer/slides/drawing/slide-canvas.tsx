import { memo, useLayoutEffect, useRef, useSyncExternalStore } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { SMALL_SIDE_PX } from "./decode-picture.ts";
import { useDrawingRevision } from "./readiness.ts";
import { paintOnto } from "./slide-to-canvas.ts";

interface SlideCanvasProps {
  readonly slide: RenderSlide;
  /** The width in CSS pixels. The height follows from the slide. */
  readonly width: number;
  readonly className?: string | undefined;
  /** The name for screen readers. Without one, the slide is mere decoration. */
  readonly label?: string;
}

/** A still picture of a slide. */
export const SlideCanvas = memo(function SlideCanvas({ slide, width, className, label }: SlideCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const density = useSyncExternalStore(onDensityChange, () => window.devicePixelRatio);
  const revision = useDrawingRevision(slide, width * density <= SMALL_SIDE_PX);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the revision stands for the pictures and fonts
  useLayoutEffect(() => {
    if (canvas.current) paintOnto(canvas.current, slide, (width * density) / slide.widthPx);
  }, [slide, width, density, revision]);
  const style = { display: "block", width, height: (width * slide.heightPx) / slide.widthPx };
  const naming = label ? { role: "img", "aria-label": label } : { "aria-hidden": true };
  return <canvas ref={canvas} className={className} style={style} {...naming} />;
});

/** Listens for a new pixel density. Zooming the page and moving it to another screen both cause a resize event. */
function onDensityChange(listener: () => void): () => void {
  window.addEventListener("resize", listener);
  return () => window.removeEventListener("resize", listener);
}
