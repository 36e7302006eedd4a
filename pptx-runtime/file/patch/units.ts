/** Converts model values to the whole numbers of DrawingML attributes. Halves are rounded up. */
import {
  ANGLE_UNITS_PER_DEGREE,
  clamp,
  HUNDREDTHS_PER_POINT,
  PERCENT_SCALE,
  THOUSANDTHS_PER_PERCENT,
} from "../../../shared/index.ts";

/** Converts a value. Undefined stays undefined, so that the attribute is left out. */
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

/** Rounds lengths and angles that are already in the file's unit. */
export const whole = scaledBy(1);
export const fromPoints = scaledBy(HUNDREDTHS_PER_POINT);
export const fromPercent = scaledBy(THOUSANDTHS_PER_PERCENT);
export const fromFraction = scaledBy(PERCENT_SCALE);
export const fromDegrees = scaledBy(ANGLE_UNITS_PER_DEGREE);

// These values have limits in the format, and other programs regard a file that exceeds them as damaged.
export const fromFontSize = scaledBy(HUNDREDTHS_PER_POINT, 100, 400000);
export const fromSpacingPoints = scaledBy(HUNDREDTHS_PER_POINT, 0, 158400);
export const fromSpacingPercent = scaledBy(THOUSANDTHS_PER_PERCENT, 0, 13200000);
export const fromBulletSize = scaledBy(THOUSANDTHS_PER_PERCENT, 25000, 400000);
export const fromLineWidth = scaledBy(1, 0, 20116800);
