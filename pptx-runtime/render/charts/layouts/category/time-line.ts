/** A date axis. Each day, month or year has a slot, even without a value. */
import { fmtDataLabel } from "../../../../../ooxml/charts/portable.ts";
import { maxOf, minOf } from "../../../../../shared/index.ts";
import type { ChartModel, ChartTimeUnit } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { axisLabelStyle } from "../../elements/axes.ts";
import { type AxisLabel, categoryLabels, fitCategoryLabels, type LabelFit } from "../../elements/category-labels.ts";
import { slotCount } from "../../series-values.ts";

export interface TimeLine {
  unit: ChartTimeUnit;
  format: string;
  firstDay: number;
  slots: number;
  /** The slot of each category. */
  places: readonly number[];
}

/** The interval between two labels. */
interface Step {
  count: number;
  unit: ChartTimeUnit;
}

const DAY_MS = 86_400_000;
const DAY_ZERO = Date.UTC(1899, 11, 30);
/** The end of the year 9999. */
const LAST_DAY = 2_958_465;

/** The units in ascending order, and their lengths in days. */
const UNITS = ["days", "months", "years"] as const;
const LENGTHS = { days: 1, months: 30.4, years: 365.25 };
const STEPS: readonly Step[] = [
  ...[1, 2, 3, 5, 7, 14].map((count) => ({ count, unit: "days" as const })),
  ...[1, 2, 3, 6].map((count) => ({ count, unit: "months" as const })),
  ...[1, 2, 5, 10, 20, 50, 100, 500].map((count) => ({ count, unit: "years" as const })),
];

/**
 * The date axis of a chart. Undefined if not all categories are dates, or if there is a data table, whose columns need
 * equal distances.
 */
export function timeLineOf({ categories, categoryDates, ...model }: ChartModel): TimeLine | undefined {
  const format = model.categoryDateFormat;
  const days = categories.map((_, category) => Math.floor(categoryDates?.[category] ?? -1));
  if (!format || model.dataTable || days.length === 0) return undefined;
  if (days.some((day) => day < 0 || day > LAST_DAY)) return undefined;
  const inOrder = days.toSorted((a, b) => a - b);
  const firstDay = inOrder[0] ?? 0;
  const unit = model.catAxis?.baseTimeUnit ?? automaticUnit(inOrder);
  const first = unitsUntil(firstDay, unit);
  const places = days.map((day) => unitsUntil(day, unit) - first);
  return { unit, format, firstDay, slots: maxOf(places, 0) + 1, places };
}

/** The longest unit in which no two dates share a slot. */
function automaticUnit(inOrder: readonly number[]): ChartTimeUnit {
  const gaps = inOrder.slice(1).map((day, at) => day - (inOrder[at] ?? day));
  const least = minOf(
    gaps.filter((gap) => gap > 0),
    Infinity,
  );
  if (least === Infinity || least < 28) return "days";
  return least < 365 ? "months" : "years";
}

function dateOf(day: number): Date {
  return new Date(DAY_ZERO + day * DAY_MS);
}

function unitsUntil(day: number, unit: ChartTimeUnit): number {
  if (unit === "days") return day;
  const date = dateOf(day);
  return unit === "years" ? date.getUTCFullYear() : 12 * date.getUTCFullYear() + date.getUTCMonth();
}

/** A later date. After months or years, it is the same day of the month, or the last one if that month is shorter. */
function later(day: number, { count, unit }: Step): number {
  if (unit === "days") return day + count;
  const date = dateOf(day);
  const months = date.getUTCMonth() + count * (unit === "years" ? 12 : 1);
  const lastOfMonth = new Date(Date.UTC(date.getUTCFullYear(), months + 1, 0)).getUTCDate();
  const then = Date.UTC(date.getUTCFullYear(), months, Math.min(date.getUTCDate(), lastOfMonth));
  return Math.round((then - DAY_ZERO) / DAY_MS);
}

/** Fits the labels of a category axis to its width. Those of dates are at round intervals. */
export function fitAxisLabels(canvas: ChartCanvas, width: number): LabelFit {
  const { model } = canvas;
  const line = timeLineOf(model);
  return line
    ? fitTimeLabels(canvas, width, line)
    : fitCategoryLabels(canvas, width / slotCount(model), categoryLabels(model));
}

/**
 * Fits the labels of a date axis. Their interval is the axis's own, or else the shortest one at which they fit side by
 * side.
 */
function fitTimeLabels(canvas: ChartCanvas, width: number, line: TimeLine): LabelFit {
  const { catAxis } = canvas.model;
  const { fontSizePx } = axisLabelStyle(canvas, catAxis);
  const slotWidth = width / line.slots;
  const widthOf = ({ count, unit }: Step) => (slotWidth * count * LENGTHS[unit]) / LENGTHS[line.unit];
  const isUsable = (step: Step) =>
    UNITS.indexOf(step.unit) >= UNITS.indexOf(line.unit) && widthOf(step) >= Math.max(fontSizePx, 1);
  const fitAt = (step: Step) => fitCategoryLabels(canvas, widthOf(step), labelsAt(line, step));

  const own: Step = { count: Math.round(catAxis?.majorUnit ?? 0), unit: catAxis?.majorTimeUnit ?? line.unit };
  if (own.count > 0 && isUsable(own)) return fitAt(own);
  const steps = STEPS.filter(isUsable);
  for (const step of steps) {
    const fit = fitAt(step);
    if (fit.kind === "level" ? fit.lines.every(({ length }) => length === 1) : fit.every === 1 && catAxis?.labelRotDeg)
      return fit;
  }
  return fitCategoryLabels(canvas, width, labelsAt({ ...line, slots: 1 }, { count: 1, unit: line.unit }));
}

function labelsAt({ unit, format, firstDay, slots }: TimeLine, step: Step): AxisLabel[] {
  const labels: AxisLabel[] = [];
  const first = unitsUntil(firstDay, unit);
  for (let index = 0; ; index++) {
    // The date is always computed from the first day. Otherwise, the 31st would become the 28th after a February.
    const day = later(firstDay, { ...step, count: index * step.count });
    const place = unitsUntil(day, unit) - first;
    if (place >= slots) return labels;
    labels.push({ text: fmtDataLabel(day, format), place });
  }
}
