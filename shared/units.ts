/** Lengths in presentation files are in English Metric Units. */
export const EMU_PER_PT = 12700;
/** One pixel at 96 dpi. */
export const EMU_PER_PX = 9525;
/** Angles in presentation files are in 60000ths of a degree. */
export const ANGLE_UNITS_PER_DEGREE = 60000;
/** Font sizes and exact spacings are in hundredths of a point. */
export const HUNDREDTHS_PER_POINT = 100;
/** Percentages are in thousandths of a percent. */
export const THOUSANDTHS_PER_PERCENT = 1000;
/** The value for 100 %. */
export const PERCENT_SCALE = 100 * THOUSANDTHS_PER_PERCENT;

export const RADIANS_PER_DEGREE = Math.PI / 180;

/**
 * The growth of a rotated box in its own width and height when its surroundings grow by these factors. The width of a
 * box that is rotated by 90° appears as its height.
 */
export function ownGrowth(rotationDeg: number, across: number, down: number): [width: number, height: number] {
  const isOnItsSide = Math.abs(Math.sin(rotationDeg * RADIANS_PER_DEGREE)) > Math.SQRT1_2;
  return isOnItsSide ? [down, across] : [across, down];
}
/** The number of bytes in a mebibyte. */
export const MIB = 1024 * 1024;

export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes}B`;
  const [value, unit] = bytes < MIB ? [bytes / 1024, "KB"] : [bytes / MIB, "MB"];
  return `${value.toFixed(value >= 10 ? 0 : 1)}${unit}`;
}
