/** Renders charts with the code for those in presentations. It runs both in the page and in its worker. */
import { canvasFont, contextOf, PAGE_CANVASES, paintSlide } from "../../../../pptx-runtime/paint/index.ts";
import type { TextMetrics, TextRunStyle } from "../../../../pptx-runtime/render/index.ts";
import { buildChartNode } from "../../../../pptx-runtime/render/portable.ts";
import type { PreviewChart } from "../protocol.ts";

/** The number of canvas pixels for each pixel of the chart. */
export const CHART_PIXEL_RATIO = 2;

function canvasMetrics(): TextMetrics {
  const context = contextOf(new OffscreenCanvas(1, 1));
  const measured = (text: string, style: TextRunStyle) => {
    context.font = canvasFont(style);
    return context.measureText(text);
  };
  return {
    measure: (text, style) => measured(text, style).width,
    metrics(style) {
      const { fontBoundingBoxAscent: ascent, fontBoundingBoxDescent: descent } = measured("", style);
      return { ascent, descent, lineHeight: ascent + descent };
    },
  };
}

/** Returns whether the chart has any content. */
export function paintChart(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  { width, height, model }: Pick<PreviewChart, "width" | "height" | "model">,
): boolean {
  const box = { x: 0, y: 0, w: width, h: height, centerX: width / 2, centerY: height / 2 };
  const viewport = { widthPx: width, heightPx: height, scale: 1 };
  const node = buildChartNode(
    "chart",
    "chart",
    model,
    { ...box, rotationDeg: 0, flipH: false, flipV: false },
    viewport,
    canvasMetrics(),
  );
  if (!node) return false;
  const context = contextOf(canvas);
  context.setTransform(CHART_PIXEL_RATIO, 0, 0, CHART_PIXEL_RATIO, 0, 0);
  const surface = { ctx: context, platform: PAGE_CANVASES, images: new Map<string, null>() };
  paintSlide(surface, { ...viewport, background: { kind: "solid", color: "#FFFFFF" }, nodes: [node] });
  return true;
}
