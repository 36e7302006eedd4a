/** Model values as the whole numbers that DrawingML attributes take. Halves round upward. */
import { ANGLE_UNITS_PER_DEGREE } from "../../../shared/index.ts";

/** A value that may be absent stays absent, so that its attribute is left out. */
interface Conversion {
  (value: number): number;
  (value: number | undefined): number | undefined;
}

function scaledBy(factor: number): Conversion {
  function convert(value: number): number;
  function convert(value: number | undefined): number | undefined;
  function convert(value: number | undefined): number | undefined {
    return value === undefined ? undefined : Math.round(value * factor);
  }
  return convert;
}

/** For lengths and angles that the model already holds in the file's unit. */
export const whole = scaledBy(1);
export const fromPoints = scaledBy(100);
export const fromPercent = scaledBy(1000);
export const fromFraction = scaledBy(100000);
export const fromDegrees = scaledBy(ANGLE_UNITS_PER_DEGREE);
