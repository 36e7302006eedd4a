/** The role of each series in a category chart, and the scales of the axes that carry them. */
import { clamp } from "../../../../../shared/index.ts";
import type { ChartKind, ChartModel, ChartSeriesModel } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { seriesColor } from "../../defaults.ts";
import { axisLabelStyle, MIN_TICK_PITCH } from "../../elements/axes.ts";
import {
  barGroups,
  dataRange,
  hasValues,
  isPercentStacked,
  plottedAxis,
  plottedValues,
  rangeWithSecondGroup,
  secondGroupView,
  type Values,
} from "../../series-values.ts";
import { type AxisScale, axisScale, type ValueRange } from "../../ticks.ts";

export interface CategorySeries extends ChartSeriesModel {
  index: number;
  kind: ChartKind;
  color: string;
  onSecondary: boolean;
  /** Whether the series is stacked. A line over stacked columns isn't. */
  stacks: boolean;
  /** The values, or their shares where the series is part of a percent stack. */
  plotted: Values;
}

export interface Scales {
  primary: AxisScale;
  secondary?: AxisScale;
}

export function classifySeries(model: ChartModel): CategorySeries[] {
  const kindOf = ({ plotKind }: ChartSeriesModel) => plotKind ?? model.kind;
  const wantsSecondary = (series: ChartSeriesModel) => series.secondaryAxis === true;
  // There is only a secondary axis if both axes have series with values.
  const filled = model.series.filter((series) => hasValues(series) && series.plotKind !== "scatter");
  const hasSecondary = filled.some(wantsSecondary) && !filled.every(wantsSecondary);
  const onSecondary = (series: ChartSeriesModel) => hasSecondary && wantsSecondary(series);
  const stacks = (series: ChartSeriesModel) =>
    series.inSecondGroup === true ||
    (!onSecondary(series) && kindOf(series) !== "scatter" && (kindOf(series) !== "line" || model.kind === "line"));
  const [firstGroup, secondGroup] = barGroups(model.series);
  const plottedInFirst = plottedValues(model, firstGroup.filter(stacks));
  const plottedInSecond = plottedValues(secondGroupView(model, hasSecondary), secondGroup);
  const plotted = (series: ChartSeriesModel) => (series.inSecondGroup ? plottedInSecond : plottedInFirst)(series);
  return model.series.map((series, index) => ({
    ...series,
    index,
    kind: kindOf(series),
    color: seriesColor(model, index),
    onSecondary: onSecondary(series),
    stacks: stacks(series),
    plotted: stacks(series) ? plotted(series) : series.values,
  }));
}

export function valueScales(canvas: ChartCanvas, series: readonly CategorySeries[]): Scales {
  const { model } = canvas;
  const { valAxis } = model;
  const maxIntervals = clamp(
    Math.floor(canvas.h / (MIN_TICK_PITCH * axisLabelStyle(canvas, valAxis).fontSizePx)),
    3,
    10,
  );
  const scaleOf = (view: ChartModel, range: ValueRange) => {
    const axis = plottedAxis(view);
    return axisScale(range, axis, { maxIntervals, majorUnit: axis.majorUnit, fixedEnds: isPercentStacked(view) });
  };
  const members = (isSecondary: boolean) => {
    const all = series.filter(({ onSecondary, kind }) => onSecondary === isSecondary && kind !== "scatter");
    const [others, secondGroup] = barGroups(all);
    return {
      secondGroup,
      stack: others.filter(({ stacks }) => stacks),
      overlays: others.filter(({ stacks }) => !stacks),
    };
  };
  const [near, far] = [members(false), members(true)];
  const range = rangeWithSecondGroup(model, dataRange(model, near.stack, near.overlays), near.secondGroup);
  const primary = scaleOf(model, range);
  if (!series.some(({ onSecondary }) => onSecondary)) return { primary };
  const view = secondGroupView(model, true);
  return { primary, secondary: scaleOf(view, dataRange(view, far.secondGroup, far.overlays)) };
}
