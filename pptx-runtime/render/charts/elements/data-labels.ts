/** Which points are labelled, what their labels say, and where they stand. */
import type { ChartLabelPoint, ChartModel } from "../../../file/index.ts";
import type { Point } from "../../geometry/index.ts";
import { type ChartCanvas, LABEL_MIDDLE } from "../canvas.ts";
import { fmtDataLabel } from "../number-format.ts";
import { axisLabelStyle } from "./axes.ts";

export const INSIDE_LABEL_COLOR = "#FFFFFF";
/** Of the size of the chart's other labels. */
export const DATA_LABEL_SCALE = 0.9;

export function outsideLabelColor(model: ChartModel, bold = false): string {
  return model.defaultTextColor ?? (bold ? "#000000" : "#404040");
}

/** Inside an invisible series a label stands on the chart's background. */
export function insideLabelColor(model: ChartModel, seriesIndex: number): string {
  return model.series[seriesIndex]?.invisible ? outsideLabelColor(model) : INSIDE_LABEL_COLOR;
}

export function showsDataLabels(model: ChartModel, seriesIndex: number): boolean {
  return model.series[seriesIndex]?.dataLabels ?? model.dataLabels ?? false;
}

/** The point's own entry, else the one that its plot gives to that point of every series. */
export function pointLabelOverride(model: ChartModel, seriesIndex: number, at: number): ChartLabelPoint | undefined {
  const entries = model.dataLabelPoints?.filter(({ idx }) => idx === at) ?? [];
  return entries.find(({ serIdx }) => serIdx === seriesIndex) ?? entries.find(({ serIdx }) => serIdx === undefined);
}

export function composeDataLabel(
  model: ChartModel,
  seriesIndex: number,
  at: number,
  value: string,
  point?: ChartLabelPoint,
): string {
  const shown = point ?? { ser: model.dataLabelSerName, cat: model.dataLabelCatName, val: !model.dataLabelNoValue };
  const parts = [shown.ser && model.series[seriesIndex]?.name, shown.cat && model.categories[at], shown.val && value];
  return parts.filter(Boolean).join(", ");
}

export function valueText(model: ChartModel, seriesIndex: number, value: number, point?: ChartLabelPoint): string {
  return fmtDataLabel(value, point?.fmt ?? model.series[seriesIndex]?.dataLabelFmt ?? model.dataLabelFmt);
}

/** The label of a bar or of a point of a line, if it has one: the series' own value even where its share is plotted. */
export function valueLabel(model: ChartModel, seriesIndex: number, at: number): string | undefined {
  const value = model.series[seriesIndex]?.values[at];
  if (value === undefined || !showsDataLabels(model, seriesIndex)) return undefined;
  return composeDataLabel(model, seriesIndex, at, valueText(model, seriesIndex, value));
}

/** How far below its anchor a label has its top, in font sizes. */
const PLACES = { inside: -LABEL_MIDDLE, aboveColumn: -1.15, belowColumn: 0.15, abovePoint: -1.3 } as const;

/** Labels a column or a point, if its series has labels. */
export function drawPointLabel(
  canvas: ChartCanvas,
  seriesIndex: number,
  category: number,
  [x, y]: Point,
  place: keyof typeof PLACES,
): void {
  const { model } = canvas;
  const text = valueLabel(model, seriesIndex, category);
  if (text === undefined) return;
  const { dataLabelPt, dataLabelBold: bold, valAxis } = model;
  const fontSizePx =
    dataLabelPt === undefined ? DATA_LABEL_SCALE * axisLabelStyle(canvas, valAxis).fontSizePx : canvas.pt(dataLabelPt);
  const color = place === "inside" ? insideLabelColor(model, seriesIndex) : outsideLabelColor(model, bold);
  canvas.label(text, [x, y + PLACES[place] * fontSizePx], { fontSizePx, color, bold }, "middle");
}
