/** Divides a chart's area between its plot and the texts around it. */
import { maxOf } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import { shareOf } from "./axis-scale.ts";
import { textWidth } from "./texts.ts";

export interface PlotFrame {
  /** The width of the whole chart. */
  readonly width: number;
  readonly height: number;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
  /** How far down the labels of the categories reach. */
  readonly labels: number;
  /** The width of the column with the series' names in a data table. */
  readonly tableNames: number;
}

const TICK_ROOM = 58;
const EDGE = 20;
const TITLE_ROOM = 40;
const CATEGORY_ROOM = 40;
/** The room for the title of an axis beside its labels. */
export const AXIS_TITLE = 18;
/** The sizes of the data table below the plot. */
export const TABLE = { row: 16, key: 16 } as const;
const LEGEND_LINE = 24;
const LEGEND_SIDE = { min: 70, max: 150, swatch: 30 } as const;

export function legendWidth(names: readonly string[]): number {
  const widest = maxOf(names.map(textWidth), 0);
  return Math.min(LEGEND_SIDE.max, Math.max(LEGEND_SIDE.min, widest + LEGEND_SIDE.swatch));
}

export function plotFrame(
  { title, legend, axisTitles, xAxis, yAxis, dataTable }: ChartSummary,
  width: number,
  height: number,
  legendNames: readonly string[],
  /** The width of the widest label at the left axis. */
  tickWidth = 0,
): PlotFrame {
  const side = legend === "left" || legend === "right" ? Math.min(legendWidth(legendNames), width / 3) : 0;
  const tableNames = dataTable ? maxOf(legendNames.map(textWidth), 0) + TABLE.key + 6 : 0;
  const ticks = Math.max(yAxis?.hidden ? EDGE : Math.max(TICK_ROOM, tickWidth + 14), tableNames + 6);
  const left = ticks + (axisTitles?.value ? AXIS_TITLE : 0) + (legend === "left" ? side : 0);
  const top = (title ? TITLE_ROOM : EDGE) + (legend === "top" ? LEGEND_LINE : 0);
  const ownLabels = xAxis?.hidden ? EDGE : CATEGORY_ROOM;
  const labels = dataTable ? (legendNames.length + 1) * TABLE.row + 14 : ownLabels;
  const below = labels + (axisTitles?.category ? AXIS_TITLE : 0) + (legend === "bottom" ? LEGEND_LINE : 0);
  return {
    width,
    height,
    labels,
    tableNames,
    left,
    top,
    right: Math.max(left + 10, width - EDGE - (legend === "right" ? side : 0)),
    bottom: Math.max(top + 10, height - below),
  };
}

type Scale = Parameters<typeof shareOf>[1];

/** The vertical position of a value in the plot. */
export function heightOf(value: number, scale: Scale, { bottom, top }: PlotFrame): number {
  return bottom - shareOf(value, scale) * (bottom - top);
}

/** The horizontal position of a value in the plot. */
export function xOfValue(value: number, scale: Scale, { left, right }: PlotFrame): number {
  return left + shareOf(value, scale) * (right - left);
}
