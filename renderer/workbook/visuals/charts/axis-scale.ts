/** Computes the limits and ticks of value axes. */
import { maxOf, minOf } from "../../../../shared/index.ts";

interface AxisOptions {
  readonly min?: number | undefined;
  readonly max?: number | undefined;
  readonly majorUnit?: number | undefined;
  readonly logBase?: number | undefined;
  readonly reversed?: boolean | undefined;
}

export interface AxisScale {
  readonly min: number;
  readonly max: number;
  readonly ticks: readonly number[];
  readonly logBase?: number;
  readonly reversed?: boolean | undefined;
}

function shareFromLowest(value: number, { min, max, logBase }: Omit<AxisScale, "ticks">): number {
  if (logBase === undefined) return (value - min) / (max - min || 1);
  // A logarithmic axis can't show zero or negative values.
  return value > 0 ? Math.log(value / min) / Math.log(max / min) : 0;
}

/** The position of a value on its axis, from 0 at the beginning to 1 at the end. */
export function shareOf(value: number, scale: Omit<AxisScale, "ticks">): number {
  const share = shareFromLowest(value, scale);
  return scale.reversed ? 1 - share : share;
}

const MAX_TICKS = 1000;
const TOLERANCE = 1e-9;

const CEILINGS = [1, 1.2, 1.5, 2, 2.5, 3, 4, 5, 6, 8, 10];
const STEPS = [1, 2, 5, 10];

function firstNice(value: number, candidates: readonly number[]): number {
  const power = 10 ** Math.floor(Math.log10(value));
  const factor = candidates.find((candidate) => candidate * power >= value * (1 - TOLERANCE)) ?? 10;
  return Number((factor * power).toPrecision(12));
}

/** The next larger round number. The value must be positive. */
function niceCeiling(value: number): number {
  return value > 0 && Number.isFinite(value) ? firstNice(value, CEILINGS) : 0;
}

/** A round step that results in four to ten ticks. */
function niceStep(span: number): number {
  return firstNice(span / 8, STEPS);
}

function ticksBetween(min: number, max: number, step: number): number[] {
  const count = Math.floor((max - min) / step + TOLERANCE);
  if (!(step > 0) || !Number.isFinite(count) || count > MAX_TICKS) return [min, max];
  return Array.from({ length: count + 1 }, (_, at) => Number((min + at * step).toPrecision(12)));
}

const lowerBound = (smallest: number) => (smallest >= 0 ? 0 : -niceCeiling(-smallest));

export function scaleValueAxis(values: readonly number[], { min, max, majorUnit }: AxisOptions): AxisScale {
  const known = values.filter(Number.isFinite);
  const [smallest, largest] =
    known.length > 0 ? [minOf(known, Number.POSITIVE_INFINITY), maxOf(known, Number.NEGATIVE_INFINITY)] : [0, 1];
  const low = min ?? lowerBound(smallest);
  const wanted = max ?? (largest <= 0 ? 0 : niceCeiling(largest));
  const high = wanted > low ? wanted : low + 1;
  if (majorUnit !== undefined && majorUnit > 0) {
    const first = Math.ceil(low / majorUnit - TOLERANCE) * majorUnit;
    return { min: low, max: high, ticks: ticksBetween(first, high, majorUnit) };
  }
  return { min: low, max: high, ticks: [0, 0.25, 0.5, 0.75, 1].map((part) => low + part * (high - low)) };
}

/** A linear scale with round steps. */
export function scaleValueAxisFromExtent(
  largestValue: number,
  { min, max, majorUnit }: AxisOptions,
  smallestValue = 0,
): AxisScale {
  const largest = Number.isFinite(largestValue) ? largestValue : 0;
  const smallest = Number.isFinite(smallestValue) ? Math.min(smallestValue, largest) : Math.min(0, largest);
  const low = min ?? lowerBound(smallest);
  const high = max ?? (largest <= 0 ? 0 : Math.max(largest, low));
  const span = high - low;
  if (!(span > 0)) return { min: low, max: low + 1, ticks: [low, low + 0.5, low + 1] };
  const step = majorUnit ?? niceStep(span);
  if (!(step > 0) || !Number.isFinite(step)) return { min: low, max: high, ticks: [low, high] };
  // Ticks are multiples of the step.
  const bottom = min ?? Math.floor(low / step + TOLERANCE) * step;
  if (max === undefined && largest <= 0) return { min: bottom, max: 0, ticks: ticksBetween(bottom, 0, step) };
  const top = max ?? bottom + Math.ceil((high - bottom) / step - TOLERANCE) * step;
  const end = top > bottom ? top : bottom + step;
  return { min: bottom, max: end, ticks: ticksBetween(bottom, end, step) };
}

const MAX_POWERS = 10;

/**
 * A logarithmic scale with a tick for each power of the base. By default, it begins at 1, or lower if there are smaller
 * values.
 */
function scaleByPowers(values: readonly number[], logBase: number, { min = 0, max = 0 }: AxisOptions): AxisScale {
  const powerOf = (value: number) => Math.log(value) / Math.log(logBase);
  const known = values.filter((value) => value > 0);
  const low = min > 0 ? min : logBase ** Math.floor(powerOf(minOf(known, 1)) + TOLERANCE);
  const wanted = max > 0 ? max : logBase ** Math.ceil(powerOf(maxOf(known, 1)) - TOLERANCE);
  const high = wanted > low ? wanted : low * logBase;
  const powers = powerOf(high / low) + TOLERANCE;
  const step = Math.ceil(powers / MAX_POWERS);
  const ticks = Array.from({ length: Math.floor(powers / step) + 1 }, (_, at) =>
    Number((low * logBase ** (at * step)).toPrecision(12)),
  );
  return { min: low, max: high, ticks, logBase };
}

/** A scale that includes all the values, and zero. */
export function scaleAround(values: readonly number[], options: AxisOptions): AxisScale {
  return { ...scaleUpwards(values, options), reversed: options.reversed };
}

/**
 * The range of values, relative to the largest one, below which the axis doesn't begin at zero. Differences would
 * hardly be visible otherwise.
 */
const CLOSE = 1 / 6;

/**
 * A scale for charts with points. Unlike bars, these don't need an axis that includes zero: dates, for example, are
 * around 46,000.
 */
export function scaleNearValues(values: readonly number[], options: AxisOptions): AxisScale {
  const [smallest, largest] = [minOf(values, Number.POSITIVE_INFINITY), maxOf(values, Number.NEGATIVE_INFINITY)];
  const span = largest - smallest;
  const isClose = smallest > 0 && span > 0 && span < largest * CLOSE;
  if (!isClose || options.min !== undefined || options.logBase !== undefined) return scaleAround(values, options);
  const step = options.majorUnit || niceStep(span);
  return scaleAround(values, { ...options, min: Math.floor(smallest / step) * step });
}

function scaleUpwards(values: readonly number[], options: AxisOptions): AxisScale {
  if (options.logBase !== undefined) return scaleByPowers(values, options.logBase, options);
  return values.length > 0
    ? scaleValueAxisFromExtent(maxOf(values, Number.NEGATIVE_INFINITY), options, minOf(values, 0))
    : scaleValueAxisFromExtent(1, options);
}
