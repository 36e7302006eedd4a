/** Determines which points have labels, and the labels' texts and positions. */
import { fmtDataLabel, numberColor } from "../../../../ooxml/charts/portable.ts";
import type { Point } from "../../../../ooxml/drawing/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type {
  ChartBorder,
  ChartLabelField,
  ChartLabelLook,
  ChartLabelPlace,
  ChartLabelPoint,
  ChartModel,
  ChartSeriesModel,
  ChartStroke,
} from "../../../file/index.ts";
import { CHART_TEXTS, lookIn } from "../../../file/portable.ts";
import type { ChartCanvas, LabelAnchor, LabelStyle } from "../canvas.ts";
import { automaticColor, TRANSPARENT } from "../defaults.ts";

export interface DataLabel {
  lines: readonly string[];
  style: LabelStyle;
  /** The label's position relative to its point. Undefined if it depends on the kind of chart. */
  place?: ChartLabelPlace;
  box?: { fill?: string; border?: ChartBorder };
  /** The label's distance from its usual place. */
  movedBy?: Point;
  leaderLine?: ChartStroke;
}

/** The side of its point on which a label is. */
type LabelSide = "over" | "under" | "left" | "right" | "on";

interface Side {
  anchor: LabelAnchor;
  across: number;
  down: number;
  opposite: LabelSide;
}

const SIDES: Record<LabelSide, Side> = {
  over: { anchor: "middle", across: 0, down: -1, opposite: "under" },
  under: { anchor: "middle", across: 0, down: 1, opposite: "over" },
  left: { anchor: "end", across: -1, down: 0, opposite: "right" },
  right: { anchor: "start", across: 1, down: 0, opposite: "left" },
  on: { anchor: "middle", across: 0, down: 0, opposite: "on" },
};
const POINT_SIDES: Partial<Record<ChartLabelPlace, LabelSide>> = {
  t: "over",
  b: "under",
  l: "left",
  r: "right",
  ctr: "on",
};
const VALUE_ALONE: ChartLabelLook = { pct: false, ser: false, cat: false, val: true };
const LINE_HEIGHT = 1.2;
/** The gap between a point and its label, in font sizes. */
const GAP = 0.25;
const BOX_MARGIN = 0.3;

/** The label of a point that has one. `share` is the point's part of a pie, which its label may show as a percentage. */
export function dataLabel(canvas: ChartCanvas, seriesIndex: number, at: number, share?: number): DataLabel | undefined {
  const { model } = canvas;
  const series = model.series[seriesIndex];
  const value = series?.values[at];
  const own = ownLabel(model, seriesIndex, at);
  if (value === undefined || !(own?.on ?? series?.dataLabels ?? model.dataLabels)) return undefined;
  const look: ChartLabelLook = own ?? { ...VALUE_ALONE, ...seriesLabelLook(model, series) };
  const format = look.fmt ?? series?.labelLook?.fmt;
  const { displayUnit: unit = 1 } = (series?.secondaryAxis ? model.valAxis2 : model.valAxis) ?? {};
  // Only slices can show a percentage.
  const showsShare = look.pct && share !== undefined;
  const showsValue = look.val || (look.pct && !showsShare);
  const shareFormat = !showsValue && format?.includes("%") ? format : "0%";
  const shown: Readonly<Record<ChartLabelField, string | number | undefined>> = {
    BUBBLESIZE: series?.bubbleSizes?.[at],
    CATEGORYNAME: (series?.categories ?? model.categories)[at],
    CELLRANGE: series?.pointLabels?.[at],
    PERCENTAGE: share === undefined ? undefined : fmtDataLabel(share, shareFormat),
    SERIESNAME: series?.name,
    VALUE: fmtDataLabel(value / unit, format),
    XVALUE: series?.xValues?.[at],
    YVALUE: fmtDataLabel(value / unit, format),
  };
  const parts = [
    look.cell && shown.CELLRANGE,
    look.ser && shown.SERIESNAME,
    look.cat && shown.CATEGORYNAME,
    showsValue && shown.VALUE,
    showsShare && shown.PERCENTAGE,
  ].filter(Boolean);
  // A slice's name stands above its percentage.
  const separator = showsShare && look.cat && !look.ser && !showsValue ? "\n" : ", ";
  const written = own?.text?.map((piece) => (typeof piece === "string" ? piece : (shown[piece.field] ?? "")));
  const text = written?.join("") ?? parts.join(look.separator ?? separator);
  if (!text) return undefined;
  const { place, fill, border, leaderLine } = look;
  const box = fill || border ? compact({ fill, border }) : undefined;
  const movedBy: Point | undefined = own?.movedBy && [own.movedBy.x * canvas.w, own.movedBy.y * canvas.h];
  const color = (showsValue && !written && numberColor(value / unit, format)) || look.color;
  const style = canvas.textStyle({ ...look, color });
  return compact<DataLabel>({ lines: text.split("\n"), style, place, box, movedBy, leaderLine });
}

/** The colour of a series' labels, unless a point has its own. */
export function chartLabelColor(model: ChartModel, series: number): string {
  return seriesLabelLook(model, model.series[series]).color ?? model.defaultTextColor ?? automaticColor(model);
}

/** The format of a series' labels, unless a point has its own. */
export function seriesLabelLook(model: ChartModel, series: ChartSeriesModel | undefined): Partial<ChartLabelLook> {
  return { ...lookIn(CHART_TEXTS.dataLabels, model), ...series?.labelLook };
}

/** The point's own label settings, or else those that its plot defines for the same point of every series. */
function ownLabel(model: ChartModel, seriesIndex: number, at: number): ChartLabelPoint | undefined {
  const entries = model.dataLabelPoints?.filter(({ idx }) => idx === at) ?? [];
  const series = model.series[seriesIndex]?.paletteIdx ?? seriesIndex;
  return entries.find(({ serIdx }) => serIdx === series) ?? entries.find(({ serIdx }) => serIdx === undefined);
}

export function labelHeight({ lines, style }: DataLabel): number {
  return LINE_HEIGHT * lines.length * style.fontSizePx;
}

export function drawDataLabel(canvas: ChartCanvas, label: DataLabel, at: Point, side: LabelSide): void {
  const { lines, style, movedBy = [0, 0] } = label;
  const [x, y] = [at[0] + movedBy[0], at[1] + movedBy[1]];
  const size = style.fontSizePx;
  const { anchor, across, down } = SIDES[side];
  const middle = y + (down * labelHeight(label)) / 2;
  if (label.box) drawBox(canvas, label, [x + across * GAP * size, middle], across);
  for (const [index, line] of lines.entries()) {
    const lineMiddle = middle + (index - (lines.length - 1) / 2) * LINE_HEIGHT * size;
    canvas.labelBeside(line, [x + across * GAP * size, lineMiddle], style, anchor);
  }
}

/** Draws the box of a label. `across` is the side of the point on which the label lies. */
function drawBox(canvas: ChartCanvas, label: DataLabel, [x, middle]: Point, across: number): void {
  const { lines, style, box } = label;
  const [width, height, margin] = [canvas.widest(lines, style), labelHeight(label), BOX_MARGIN * style.fontSizePx];
  const left = x + ((across - 1) * width) / 2;
  const rect = { x: left - margin, y: middle - height / 2, w: width + 2 * margin, h: height };
  canvas.outline(rect, box?.border ?? { color: TRANSPARENT, widthEmu: 0 }, box?.fill);
}

/** Labels a point of a line, to its right unless the chart says otherwise; `reach` is the radius of its marker. */
export function labelPoint(canvas: ChartCanvas, seriesIndex: number, at: number, [x, y]: Point, reach: number): void {
  const label = dataLabel(canvas, seriesIndex, at);
  if (!label) return;
  const side = (label.place && POINT_SIDES[label.place]) ?? "right";
  const { across, down } = SIDES[side];
  drawDataLabel(canvas, label, [x + across * reach, y + down * reach], side);
}

/** Labels a bar that runs from its base to its tip; `away` is the way in which it points. */
export function labelBar(
  canvas: ChartCanvas,
  label: DataLabel,
  [base, tip]: readonly [Point, Point],
  away: LabelSide,
  automatic: ChartLabelPlace,
): void {
  const place = label.place ?? automatic;
  if (place === "outEnd") drawDataLabel(canvas, label, tip, away);
  else if (place === "inEnd") drawDataLabel(canvas, label, tip, SIDES[away].opposite);
  else if (place === "inBase") drawDataLabel(canvas, label, base, away);
  else drawDataLabel(canvas, label, [(base[0] + tip[0]) / 2, (base[1] + tip[1]) / 2], "on");
}
