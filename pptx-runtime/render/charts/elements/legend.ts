/** Legends: the room that they take, and their entries in a row or a column. */
import { sumOf } from "../../../../shared/index.ts";
import type { ChartLegendPos, ChartModel } from "../../../file/index.ts";
import type { Point } from "../../geometry/index.ts";
import type { PxRect } from "../../tree/index.ts";
import type { ChartCanvas, LabelFont, LabelStyle } from "../canvas.ts";
import { seriesColor } from "../defaults.ts";
import { axisLabelStyle } from "./axes.ts";

export interface LegendEntry {
  text: string;
  color: string;
}

export interface Legend {
  entries: readonly LegendEntry[];
  style: LabelStyle;
  /** How far a swatch lies below the top of its entry, in font sizes. */
  swatchDrop?: number;
}

export interface Insets {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** In font sizes. */
export const LEGEND_LINE_HEIGHT = 1.2;
export const LEGEND_COLUMN_PITCH = 1.5;
export const LEGEND_ROW_BAND = 1.6;
const SWATCH_SIZE = 0.5;
const ENTRY_GAP = 0.5;
/** In pixels. */
export const LEGEND_PLOT_GAP = 8;
const SWATCH_GAP = 4;

export function isRowLegend(position: ChartLegendPos | undefined): boolean {
  return position === "t" || position === "b";
}

/** The room on the legend's side of the chart. */
export function legendInsets(position: ChartLegendPos | undefined, columnWidth: number, rowHeight: number): Insets {
  return {
    left: position === "l" ? columnWidth : 0,
    top: position === "t" ? rowHeight : 0,
    right: position === "r" || position === "tr" ? columnWidth : 0,
    bottom: position === "b" ? rowHeight : 0,
  };
}

/** The box of a chart with axes, less its margin and its legend. */
export function areaBesideLegend(canvas: ChartCanvas, columnWidth: number, rowHeight: number): Insets {
  const { margin, model } = canvas;
  const legend = legendInsets(model.legendPos, columnWidth, rowHeight);
  return {
    left: margin + legend.left,
    top: margin + legend.top + (model.legendPos === "t" ? 4 : 0),
    right: canvas.w - margin - legend.right,
    bottom: canvas.h - margin - legend.bottom,
  };
}

/** What the plain legend leaves. An overlaid row keeps its room; an overlaid column doesn't. */
export function areaBesideSeriesLegend(canvas: ChartCanvas): Insets {
  const style = axisLabelStyle(canvas, canvas.model.valAxis);
  const columnWidth = canvas.model.legendOverlay ? 0 : seriesColumnWidth(canvas, style);
  return areaBesideLegend(canvas, columnWidth, LEGEND_ROW_BAND * style.fontSizePx);
}

/** One entry for every series; none at all when no series has a name. */
export function seriesEntries(model: ChartModel): LegendEntry[] {
  if (!model.series.some(({ name }) => name)) return [];
  return model.series.map(({ name = "" }, index) => ({ text: name, color: seriesColor(model, index) }));
}

export function widestSeriesName(canvas: ChartCanvas, font: LabelFont): number {
  const names = canvas.model.series.map(({ name = "" }) => name);
  return canvas.widest(names, font);
}

/** The width of a column of series entries with its gap to the plot. */
export function seriesColumnWidth(canvas: ChartCanvas, font: LabelFont): number {
  if (seriesEntries(canvas.model).length === 0) return 0;
  return SWATCH_SIZE * font.fontSizePx + SWATCH_GAP + widestSeriesName(canvas, font) + LEGEND_PLOT_GAP;
}

export function legendRowWidth(canvas: ChartCanvas, { entries, style }: Legend): number {
  return sumOf(entries.map((entry) => entryWidth(canvas, entry, style)));
}

export function legendColumnHeight({ entries, style }: Legend): number {
  return entries.length * LEGEND_COLUMN_PITCH * style.fontSizePx;
}

/** Where a row starts that is centred on the chart, `edgeGap` from its top or bottom. */
export function legendRowOrigin(canvas: ChartCanvas, legend: Legend, margin: number, edgeGap = margin): Point {
  const bottomRow = canvas.h - edgeGap - LEGEND_LINE_HEIGHT * legend.style.fontSizePx;
  const x = Math.max((canvas.w - legendRowWidth(canvas, legend)) / 2, margin);
  return [x, canvas.model.legendPos === "t" ? edgeGap : bottomRow];
}

/** In a row, which does not wrap, or in a column, as the legend's position asks. */
export function drawLegend(canvas: ChartCanvas, { entries, style, swatchDrop = 0.3 }: Legend, origin: Point): void {
  const size = style.fontSizePx;
  const swatch = SWATCH_SIZE * size;
  let [x, y] = origin;
  for (const entry of entries) {
    canvas.node.swatches.push({ x, y: y + swatchDrop * size, w: swatch, h: swatch, color: entry.color });
    canvas.label(entry.text, [x + swatch + SWATCH_GAP, y], style);
    if (isRowLegend(canvas.model.legendPos)) x += entryWidth(canvas, entry, style);
    else y += LEGEND_COLUMN_PITCH * size;
  }
}

/** The plain legend, in the value labels' style: a centred row, or a column from the plot's top. */
export function addSeriesLegend(
  canvas: ChartCanvas,
  plot: PxRect,
  { margin = canvas.margin, reverse = false }: { margin?: number; reverse?: boolean } = {},
): void {
  const { model } = canvas;
  if (!model.legendPos) return;
  const entries = seriesEntries(model);
  const legend = { entries: reverse ? entries.toReversed() : entries, style: axisLabelStyle(canvas, model.valAxis) };
  // A column for which no room was kept lies over the plot rather than outside the chart.
  const lastInside = canvas.w - seriesColumnWidth(canvas, legend.style) + LEGEND_PLOT_GAP;
  const columnX = model.legendPos === "l" ? margin : Math.min(plot.x + plot.w + LEGEND_PLOT_GAP, lastInside);
  drawLegend(
    canvas,
    legend,
    isRowLegend(model.legendPos) ? legendRowOrigin(canvas, legend, margin) : [columnX, plot.y],
  );
}

function entryWidth(canvas: ChartCanvas, { text }: LegendEntry, style: LabelStyle): number {
  return (SWATCH_SIZE + ENTRY_GAP) * style.fontSizePx + SWATCH_GAP + canvas.measure(text, style);
}
