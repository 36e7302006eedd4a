/** Which points are labelled, and what their labels say. */
import type { ChartLabelPoint, ChartModel } from "../../../pptx-engine/index.ts";
import { fmtDataLabel } from "../number-format.ts";

export const INSIDE_LABEL_COLOR = "#FFFFFF";
/** Of the size of the chart's other labels. */
export const DATA_LABEL_SCALE = 0.9;

export function outsideLabelColor(model: ChartModel, bold = false): string {
  return model.defaultTextColor ?? (bold ? "#000000" : "#404040");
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
  valueText: string,
  point?: ChartLabelPoint,
): string {
  const shown = point ?? { ser: model.dataLabelSerName, cat: model.dataLabelCatName, val: !model.dataLabelNoValue };
  const parts = [
    shown.ser && model.series[seriesIndex]?.name,
    shown.cat && model.categories[at],
    shown.val && valueText,
  ];
  return parts.filter(Boolean).join(", ");
}

/** The label of a bar or of a point of a line, if it has one: the series' own value even where its share is plotted. */
export function valueLabel(model: ChartModel, seriesIndex: number, at: number): string | undefined {
  const value = model.series[seriesIndex]?.values[at];
  if (value === undefined || !showsDataLabels(model, seriesIndex)) return undefined;
  return composeDataLabel(model, seriesIndex, at, fmtDataLabel(value, model.dataLabelFmt));
}
