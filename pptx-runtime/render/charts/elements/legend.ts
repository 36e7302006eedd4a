/** The legend. Its entries are arranged in rows or in a column. */
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { clamp, compact, maxOf, sumOf } from "../../../../shared/index.ts";
import type { ChartBorder, ChartLegendPos, ChartMarkFill, ChartModel, ChartStroke } from "../../../file/index.ts";
import { CHART_TEXTS, lookIn } from "../../../file/portable.ts";
import type { ChartCanvas, LabelStyle } from "../canvas.ts";
import { automaticColor, pointColor, seriesColor } from "../defaults.ts";
import { isStacked } from "../series-values.ts";
import { drawMarker, hasMarkers } from "./markers.ts";
import { trendName } from "./trendlines.ts";
import { wrapToWidth } from "./wrap.ts";

export interface LegendEntry {
  text: string;
  color: string;
  /** The index of the series whose line and marker are the key. Without it, the key is a filled box. */
  line?: number;
  /** The fill of a box, in place of the colour. */
  fill?: ChartMarkFill;
  /** The outline of a filled box. */
  outline?: ChartBorder;
  /** The format of a key that is a line. */
  stroke?: ChartStroke;
}

interface StyledEntry extends LegendEntry {
  style: LabelStyle;
}

interface PlacedEntry extends StyledEntry {
  lines: readonly string[];
  /** The room for the key and the gap behind it. */
  lead: number;
  /** The position from the legend's top-left corner. */
  x: number;
  y: number;
}

export interface Legend {
  entries: readonly PlacedEntry[];
  w: number;
  h: number;
}

export interface Insets {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** The line height in font sizes. */
const LINE_HEIGHT = 1.2;
const ENTRY_GAP = 0.3;
const COLUMN_GAP = 0.8;
const BOX_SIZE = 0.5;
const LINE_LENGTH = 1.6;
const KEY_MARK_RADIUS = 0.35;
/** The gap between a key and its text, in pixels. */
const KEY_GAP = 4;
const PLOT_GAP = 8;
const BOX_MARGIN = 4;
/** How much of the chart's width a column of names may take before they wrap, and of its height the rows. */
const MAX_COLUMN_SHARE = 0.4;
const MAX_ROWS_SHARE = 0.5;

/** Measures the legend. Undefined if the chart shows none. */
export function measureLegend(canvas: ChartCanvas, entries: readonly LegendEntry[]): Legend | undefined {
  const { legendPos, legendOmits, legendEntryLooks, legendLayout } = canvas.model;
  if (!legendPos) return undefined;
  const look = lookIn(CHART_TEXTS.legend, canvas.model);
  const style = canvas.textStyle(look);
  const kept = entries.flatMap((entry, at): StyledEntry[] => {
    if (legendOmits?.includes(at)) return [];
    const own = legendEntryLooks?.[at];
    return [{ ...entry, style: own ? canvas.textStyle({ ...look, ...own }) : style }];
  });
  if (kept.length === 0) return undefined;
  const statedWidth = legendLayout?.w && legendLayout.w * canvas.w;
  if (isInRows(canvas.model)) {
    const fullWidth = canvas.w - 2 * canvas.margin;
    const asStated = setInRows(canvas, kept, style.fontSizePx, statedWidth ?? fullWidth);
    // If the chart's own fonts are missing, the stated width may be too small for a single row.
    const statedHeight = (legendLayout?.h ?? 1) * (canvas.h - canvas.frameTop);
    return asStated.h > statedHeight ? setInRows(canvas, kept, style.fontSizePx, fullWidth) : asStated;
  }
  const [bars, trends] = [kept.filter(({ stroke }) => !stroke), kept.filter(({ stroke }) => stroke)];
  const inOrder = readsUpward(canvas.model) ? [...bars.toReversed(), ...trends] : kept;
  return setInColumn(canvas, inOrder, style.fontSizePx, statedWidth ?? MAX_COLUMN_SHARE * canvas.w);
}

/** The entries of the series. A series without a name is called by its number, as in the chart's own program. */
export function seriesEntries(model: ChartModel): LegendEntry[] {
  const [first, another] = model.series;
  // If each point has a colour, the legend shows the categories. Bubble charts don't have any.
  if (first?.variesPoints && !first.bubbleSizes && !first.color && !another)
    return model.categories.map((text, at) => ({ text, color: pointColor(model, 0, at) }));
  return model.series.map(({ name, plotKind = model.kind, bubbleSizes, fill, outline }, index) => {
    const isLine = plotKind === "line" || plotKind === "scatter" || plotKind === "radar";
    const isFilled = bubbleSizes !== undefined || model.radarStyle === "filled";
    return compact<LegendEntry>({
      text: name || `系列${index + 1}`,
      color: seriesColor(model, index),
      line: isLine && !isFilled ? index : undefined,
      fill,
      outline,
    });
  });
}

/** The entries in drawing order, areas first, followed by those of trendlines. */
export function legendEntries(model: ChartModel): LegendEntry[] {
  const entries = seriesEntries(model);
  const trends = model.series.flatMap(({ trendlines = [] }, index) =>
    trendlines.map((line) => ({
      text: trendName(line, entries[index]?.text ?? ""),
      color: line.color ?? automaticColor(model),
      stroke: line,
    })),
  );
  const isBehind = (_: LegendEntry, index: number) => {
    const series = model.series[index];
    return model.kind === "bar" && series?.plotKind === "area" && !series.secondaryAxis;
  };
  const front = entries.filter((entry, index) => !isBehind(entry, index));
  return [...entries.filter(isBehind), ...front, ...trends];
}

function isInRows({ legendPos }: ChartModel): boolean {
  return legendPos === "t" || legendPos === "b";
}

/** Tells whether a column of names reads upward, as beside stacked columns, or bars whose first series is the lowest. */
function readsUpward(model: ChartModel): boolean {
  if (model.kind === "surface") return true;
  return (model.kind === "bar" && model.barDir === "bar") !== isStacked(model) && model.kind !== "line";
}

/** Arranges the entries in as few rows as possible, with aligned columns. */
function setInRows(canvas: ChartCanvas, entries: readonly StyledEntry[], size: number, maxWidth: number): Legend {
  const gap = COLUMN_GAP * size;
  const sized = entries.map((entry) => sizeEntry(canvas, entry, maxWidth));
  let columns = sized.length;
  const widthsOf = (count: number) =>
    Array.from({ length: count }, (_, column) => {
      const below = sized.filter((_, at) => at % count === column);
      return maxOf(
        below.map(({ w }) => w),
        0,
      );
    });
  const total = (widths: readonly number[]) => sumOf(widths) + gap * (widths.length - 1);
  while (columns > 1 && total(widthsOf(columns)) > maxWidth) columns--;
  const widths = widthsOf(columns);

  const placed: PlacedEntry[] = [];
  let height = 0;
  for (let start = 0; start < sized.length; start += columns) {
    const row = sized.slice(start, start + columns);
    const rowHeight = Math.max(...row.map(({ entry }) => entryHeight(entry)));
    if (start > 0 && height + rowHeight > MAX_ROWS_SHARE * canvas.h) break;
    for (const [column, { entry }] of row.entries()) {
      placed.push({ ...entry, x: sumOf(widths.slice(0, column)) + gap * column, y: height });
    }
    height += rowHeight;
  }
  return { entries: placed, w: total(widths), h: height };
}

/** Arranges the entries below one another. Those without room are left out, as in the chart's own program. */
function setInColumn(canvas: ChartCanvas, entries: readonly StyledEntry[], size: number, maxWidth: number): Legend {
  const widestKey = maxOf(
    entries.map((entry) => keyWidth(entry, entry.style)),
    0,
  );
  const sized = entries.map((entry) => sizeEntry(canvas, entry, maxWidth, widestKey));
  const room = canvas.h - 2 * canvas.margin;
  const needed = sumOf(sized.map(({ entry }) => entryHeight(entry))) + (sized.length - 1) * ENTRY_GAP * size;
  const gap = needed > room ? 0 : ENTRY_GAP * size;
  const placed: PlacedEntry[] = [];
  let y = 0;
  for (const { entry } of sized) {
    const height = entryHeight(entry);
    if (placed.length > 0 && y + height > room) break;
    placed.push({ ...entry, x: 0, y });
    y += height + gap;
  }
  const widths = sized.map(({ w }) => w);
  return { entries: placed, w: maxOf(widths, 0), h: y - gap };
}

function sizeEntry(canvas: ChartCanvas, entry: StyledEntry, maxWidth: number, lead = keyWidth(entry, entry.style)) {
  const { style } = entry;
  const room = Math.max(maxWidth - lead, style.fontSizePx);
  const measure = (text: string) => canvas.measure(text, style);
  const lines = wrapToWidth(entry.text, room, measure);
  return { entry: { ...entry, lines, lead }, w: lead + canvas.widest(lines, style) };
}

function entryHeight({ lines, style }: Pick<PlacedEntry, "lines" | "style">): number {
  return LINE_HEIGHT * style.fontSizePx * lines.length;
}

export function keyWidth({ line, stroke }: LegendEntry, { fontSizePx }: LabelStyle): number {
  return (line !== undefined || stroke ? LINE_LENGTH : BOX_SIZE) * fontSizePx + KEY_GAP;
}

/** The box of the chart, less its margin and the legend's room. */
export function areaBesideLegend(canvas: ChartCanvas, legend: Legend | undefined, margin = canvas.margin): Insets {
  const area = { left: margin, top: margin, right: canvas.w - margin, bottom: canvas.h - margin };
  if (!legend || canvas.model.legendOverlay) return area;
  const [w, h] = [legend.w + PLOT_GAP, legend.h + PLOT_GAP];
  switch (canvas.model.legendPos) {
    case "l":
      return { ...area, left: area.left + w };
    case "t":
      return { ...area, top: area.top + h };
    case "b":
      return { ...area, bottom: area.bottom - h };
    default:
      return { ...area, right: area.right - w };
  }
}

export function drawLegend(canvas: ChartCanvas, legend: Legend | undefined): void {
  if (!legend) return;
  const [left, top] = legendOrigin(canvas, legend);
  const { legendBox } = canvas.model;
  if (legendBox) {
    const { w, h } = legend;
    canvas.textBox(
      { x: left - BOX_MARGIN, y: top - BOX_MARGIN, w: w + 2 * BOX_MARGIN, h: h + 2 * BOX_MARGIN },
      legendBox,
    );
  }
  for (const entry of legend.entries) {
    const { style } = entry;
    const [x, y] = [left + entry.x, top + entry.y];
    const keyX = x + (entry.lead - keyWidth(entry, style)) / 2;
    drawKey(canvas, entry, [keyX, y + (LINE_HEIGHT / 2) * style.fontSizePx], style.fontSizePx);
    for (const [index, line] of entry.lines.entries()) {
      canvas.label(line, [x + entry.lead, y + index * LINE_HEIGHT * style.fontSizePx], style);
    }
  }
}

/** Draws a legend key from its left end, at the height of its middle. */
export function drawKey(
  canvas: ChartCanvas,
  { line, color, fill, outline, stroke }: LegendEntry,
  [x, middle]: Point,
  size: number,
): void {
  if (stroke) {
    const ends: Point[] = [
      [x, middle],
      [x + LINE_LENGTH * size, middle],
    ];
    canvas.stroke(ends, stroke);
    return;
  }
  const { model, node } = canvas;
  const series = line === undefined ? undefined : model.series[line];
  if (line === undefined || !series) {
    const side = BOX_SIZE * size;
    const box = compact({ x, y: middle - side / 2, w: side, h: side, color, fill: canvas.markFill(fill) });
    node.swatches.push(box);
    if (outline) canvas.outline(box, outline);
    return;
  }
  const { noLine, lineWidthPt: widthPt, dash } = series;
  const [w, h] = [LINE_LENGTH * size, canvas.lineWidth(widthPt)];
  const ends: Point[] = [
    [x, middle],
    [x + w, middle],
  ];
  if (dash && !noLine) canvas.polyline(ends, canvas.pen({ color, widthPt, dash }));
  else if (!noLine) node.swatches.push({ x, y: middle - h / 2, w, h, color });
  if (hasMarkers(model, series)) drawMarker(canvas, line, [x + w / 2, middle], { maxRadius: KEY_MARK_RADIUS * size });
}

/** The legend's position: in the middle of its side, unless a manual layout moves it, and always inside the margin. */
function legendOrigin(canvas: ChartCanvas, { w, h }: Legend): Point {
  const { margin, model, frameTop } = canvas;
  const [right, bottom] = [Math.max(canvas.w - w - margin, margin), Math.max(canvas.h - h - margin, margin)];
  const [left, top] = automaticOrigin(model.legendPos, [margin, margin], [right, bottom]);
  const [wantedX, wantedY] = canvas.placed(model.legendLayout, [left, top], { w, h });
  return [clamp(wantedX, margin, right), clamp(wantedY, frameTop + margin, bottom)];
}

function automaticOrigin(position: ChartLegendPos | undefined, [left, top]: Point, [right, bottom]: Point): Point {
  const [center, middle] = [(left + right) / 2, (top + bottom) / 2];
  switch (position) {
    case "t":
      return [center, top];
    case "b":
      return [center, bottom];
    case "l":
      return [left, middle];
    case "tr":
      return [right, top];
    default:
      return [right, middle];
  }
}
