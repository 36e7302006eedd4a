/** Model values as the whole numbers that DrawingML attributes take. Halves round upward. */
import { ANGLE_UNITS_PER_DEGREE, clamp } from "../../../shared/index.ts";

/** A value that may be absent stays absent, so that its attribute is left out. */
interface Conversion {
  (value: number): number;
  (value: number | undefined): number | undefined;
}

function scaledBy(factor: number, min = -Infinity, max = Infinity): Conversion {
  function convert(value: number): number;
  function convert(value: number | undefined): number | undefined;
  function convert(value: number | undefined): number | undefined {
    return value === undefined ? undefined : clamp(Math.round(value * factor), min, max);
  }
  return convert;
}

/** For lengths and angles that the model already holds in the file's unit. */
export const whole = scaledBy(1);
export const fromPoints = scaledBy(100);
export const fromPercent = scaledBy(1000);
export const fromFraction = scaledBy(100000);
export const fromDegrees = scaledBy(ANGLE_UNITS_PER_DEGREE);

// The format bounds these, and other programs take a file with a value beyond the bounds for damaged.
export const fromFontSize = scaledBy(100, 100, 400000);
export const fromSpacingPoints = scaledBy(100, 0, 158400);
export const fromSpacingPercent = scaledBy(1000, 0, 13200000);
export const fromBulletSize = scaledBy(1000, 25000, 400000);
export const fromLineWidth = scaledBy(1, 0, 20116800);
