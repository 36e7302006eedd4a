/** A kind of chart in small, laid out and painted by the code that draws slides. */
import { useMemo } from "react";
import type { ChartKind } from "../../../pptx-runtime/contract/index.ts";
import type { ChartModel } from "../../../pptx-runtime/file/index.ts";
import type { TextMetrics } from "../../../pptx-runtime/render/index.ts";
import { buildChartNode, type RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { SlideCanvas } from "../drawing/index.ts";
import { useThemeColors } from "../format/index.ts";
import { sampleChartData } from "./sample-data.ts";

const VIEWPORT = { widthPx: 240, heightPx: 168, scale: 1 };
const BOX = { x: 0, y: 0, w: 240, h: 168, centerX: 120, centerY: 84, rotationDeg: 0, flipH: false, flipV: false };

/** Measures all text as having no size. A preview is too small for words, so they get no room. */
const NO_TEXT: TextMetrics = { metrics: () => ({ ascent: 0, descent: 0, lineHeight: 0 }), measure: () => 0 };

const MODELS: Readonly<Record<ChartKind, Omit<ChartModel, "categories" | "series">>> = {
  bar: { kind: "bar" },
  barStacked: { kind: "bar", grouping: "stacked", overlapPct: 100 },
  barPercentStacked: { kind: "bar", grouping: "percentStacked", overlapPct: 100 },
  bar3D: { kind: "bar", pseudo3D: true },
  barH: { kind: "bar", barDir: "bar" },
  line: { kind: "line" },
  area: { kind: "area" },
  comboBarLine: { kind: "bar" },
  scatter: { kind: "scatter", scatterStyle: "lineMarker" },
  radar: { kind: "radar" },
  pie: { kind: "pie" },
  pie3D: { kind: "pie", pseudo3D: true },
  doughnut: { kind: "pie", holePct: 50 },
};

function previewSlide(kind: ChartKind, themePalette: string[]): RenderSlide {
  const { categories, series } = sampleChartData(kind);
  const model: ChartModel = {
    ...MODELS[kind],
    ...(themePalette.length > 0 && { themePalette }),
    defaultTextPt: 1,
    categories,
    series: series.map((one, index) => ({
      ...one,
      lineWidthPt: 3,
      ...(kind === "scatter" && { xValues: categories.map(Number) }),
      ...(kind === "comboBarLine" && { plotKind: index === series.length - 1 ? "line" : "bar" }),
    })),
    valAxis: { gridColor: "#E3E3E3" },
  };
  const node = buildChartNode(kind, kind, model, BOX, VIEWPORT, NO_TEXT);
  return { ...VIEWPORT, background: { kind: "solid", color: "#FFFFFF" }, nodes: node ? [{ ...node, labels: [] }] : [] };
}

export function ChartPreview({ kind, width }: { readonly kind: ChartKind; readonly width: number }) {
  const theme = useThemeColors();
  const slide = useMemo(() => {
    const accents = theme.filter(({ slot }) => slot?.startsWith("accent")).map(({ color }) => color);
    return previewSlide(kind, accents);
  }, [kind, theme]);
  return <SlideCanvas slide={slide} width={width} />;
}
