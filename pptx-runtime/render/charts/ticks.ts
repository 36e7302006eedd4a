/** The scale of a value axis: where it begins and ends, and the round steps between its ticks. */
import { round12 } from "../../../ooxml/charts/portable.ts";
import { clamp } from "../../../shared/index.ts";
import type { ChartAxisModel } from "../../file/index.ts";

export interface ValueRange {
  min: number;
  max: number;
  /** The lowest value of the data, if `min` is only zero because the axis includes it. */
  lowest?: number;
  /** The base of a logarithmic axis. */
  logBase?: number;
}

export interface AxisScale extends ValueRange {
  step: number;
  ticks: number[];
}

interface TickRule {
  /** Whether the scale has about eight steps, instead of depending on the range's first digit. */
  legacy?: boolean;
  maxIntervals?: number;
  /** Whether an automatic maximum can be equal to the highest value. */
  noHeadroom?: boolean;
  majorUnit?: number;
  /** Whether both ends are fixed, as on a percent axis. */
  fixedEnds?: boolean;
}

const HEADROOM = 0.05;
const MAX_UNIT_INTERVALS = 200;
/** The greatest number of ticks. Only numbers too large to compute with would give more. */
const MAX_TICKS = 1000;

/**
 * The minimum spread of the values, relative to the largest. With less, they would look the same on an axis that begins
 * at zero.
 */
const MIN_SPREAD = 1 / 6;

/**
 * The scale of a value axis. A fixed end isn't changed. An automatic end is beyond the data, by up to one step. The
 * scale includes zero, unless the data would then be too close together.
 */
export function axisScale(
  data: ValueRange,
  axis: Pick<ChartAxisModel, "min" | "max" | "logBase"> = {},
  rule: TickRule = {},
): AxisScale {
  if (axis.logBase !== undefined) return logScale(data, axis, axis.logBase);
  const autoMin = axis.min === undefined && !rule.fixedEnds;
  const autoMax = axis.max === undefined && !rule.fixedEnds;
  const low = axis.min ?? (autoMin ? automaticLow(data) : data.min);
  const givenHigh = axis.max ?? data.max;
  const high = givenHigh > low ? givenHigh : low + 1;
  const headroom = HEADROOM * (high - low);
  const top = autoMax && high > 0 && !rule.noHeadroom ? high + headroom : high;
  const bottom = autoMin && low < 0 ? low - headroom : low;

  const step = tickStep(top - bottom, rule);
  const min = autoMin ? Math.floor(bottom / step) * step : low;
  const max = autoMax ? Math.ceil(top / step) * step : high;
  // The ticks are counted, since adding a step to a far larger minimum may not change it.
  const count = Math.floor((max - min) / step + 1e-6) + 1;
  const length = count <= MAX_TICKS ? count : 0;
  return { min, max, step, ticks: Array.from({ length }, (_, index) => round12(min + index * step)) };
}

/** A logarithmic scale with a tick for each power of its base, beginning at one unless there are smaller values. */
function logScale({ max, lowest = 1 }: ValueRange, axis: Pick<ChartAxisModel, "min" | "max">, base: number): AxisScale {
  const power = (value: number) => Math.log(value) / Math.log(base);
  const given = (end?: number) => (end !== undefined && end > 0 ? end : undefined);
  const min = given(axis.min) ?? base ** Math.floor(power(lowest > 0 ? Math.min(lowest, 1) : 1) + 1e-9);
  const highest = given(axis.max) ?? base ** Math.ceil(power(Math.max(max, min)) - 1e-9);
  const high = highest > min ? highest : min * base;
  const count = Math.min(Math.floor(power(high / min) + 1e-6) + 1, MAX_TICKS);
  const ticks = Array.from({ length: count }, (_, index) => round12(min * base ** index));
  return { min, max: high, step: high - min, ticks, logBase: base };
}

function automaticLow({ min, max, lowest = 0 }: ValueRange): number {
  const spread = max - lowest;
  return lowest > 0 && spread > 0 && spread <= MIN_SPREAD * max ? lowest - spread / 2 : Math.min(min, 0);
}

/** A value's position between the ends, from 0 to 1. */
export function fractionOf({ min, max, logBase }: ValueRange, value: number): number {
  if (logBase !== undefined) return Math.log(Math.max(value, min) / min) / Math.log(max / min);
  return (value - min) / (max - min || 1);
}

/** The value at which another axis crosses this one. */
export function crossingValue(
  { min, max }: ValueRange,
  { crossing = 0 }: Pick<ChartAxisModel, "crossing"> = {},
): number {
  if (crossing === "min") return min;
  return crossing === "max" ? max : clamp(crossing, min, max);
}

/** The unit that the chart states. Undefined if it would result in too many ticks. */
export function usableUnit(unit: number | undefined, range: number): number | undefined {
  return unit !== undefined && unit > 0 && range / unit <= MAX_UNIT_INTERVALS ? unit : undefined;
}

function tickStep(range: number, { legacy, maxIntervals = Infinity, majorUnit }: TickRule): number {
  const unit = usableUnit(majorUnit, range);
  if (unit !== undefined) return unit;
  let step = legacy ? roundStepAbove(range / 8) : stepByLeadingDigit(range);
  while (Math.ceil(range / step) > maxIntervals) step = nextStep(step);
  return step;
}

function powerOfTenBelow(value: number): number {
  return 10 ** Math.floor(Math.log10(Math.max(value, 1e-12)));
}

function stepByLeadingDigit(range: number): number {
  const power = powerOfTenBelow(range);
  if (range / power >= 5) return power;
  return range / power >= 2 ? power / 2 : power / 5;
}

function roundStepAbove(least: number): number {
  const power = powerOfTenBelow(least);
  return ([1, 2, 5].find((digit) => least / power <= digit) ?? 10) * power;
}

/** The next step in the sequence 1, 2, 5, 10, 20, … */
function nextStep(step: number): number {
  const power = powerOfTenBelow(step);
  if (step / power < 1.5) return 2 * power;
  return step / power < 3.5 ? 5 * power : 10 * power;
}
