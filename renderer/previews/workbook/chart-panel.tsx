/** A sheet's charts, laid out and painted by the code that draws those of presentations. */
import { useLayoutEffect, useRef, useState } from "react";
import { type CanvasPlatform, canvasFont, paintSlide } from "../../../pptx-runtime/pptx-paint/index.ts";
import type { TextMetrics, TextRunStyle } from "../../../pptx-runtime/pptx-render/index.ts";
import { buildChartNode } from "../../../pptx-runtime/pptx-render/portable.ts";
import type { PreviewChart } from "./protocol.ts";
import { t } from "./texts.ts";
import styles from "./workbook.module.css";

const PIXEL_RATIO = 2;

function contextOf(canvas: HTMLCanvasElement | OffscreenCanvas) {
  const context = canvas.getContext("2d");
  if (!context) throw new Error("The canvas has no 2D context");
  return context as CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
}

const platform: CanvasPlatform = {
  createScratch(width, height) {
    const canvas = new OffscreenCanvas(width, height);
    return { canvas, ctx: contextOf(canvas) };
  },
  createPath: (data) => new Path2D(data),
};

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

function paintChart(canvas: HTMLCanvasElement, { width, height, model }: PreviewChart): boolean {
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
  context.setTransform(PIXEL_RATIO, 0, 0, PIXEL_RATIO, 0, 0);
  const surface = { ctx: context, platform, images: new Map<string, null>() };
  paintSlide(surface, { ...viewport, background: { kind: "solid", color: "#FFFFFF" }, nodes: [node] });
  return true;
}

function Chart({ chart }: { readonly chart: PreviewChart }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDrawn, setDrawn] = useState(true);
  useLayoutEffect(() => {
    if (canvas.current) setDrawn(paintChart(canvas.current, chart));
  }, [chart]);
  const { width, height, name } = chart;
  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={name || t.chart()}
      hidden={!isDrawn}
      width={width * PIXEL_RATIO}
      height={height * PIXEL_RATIO}
      className={styles.chart}
      style={{ width }}
    />
  );
}

export function ChartPanel({ charts }: { readonly charts: readonly PreviewChart[] }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
    <section aria-label={t.charts()} tabIndex={0} className={styles.charts}>
      {charts.map((chart, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: charts have no names of their own
        <Chart key={at} chart={chart} />
      ))}
    </section>
  );
}
