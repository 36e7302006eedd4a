/** Lengths in presentation files are English Metric Units. */
export const EMU_PER_PT = 12700;
/** At 96 dpi. */
export const EMU_PER_PX = 9525;
/** Angles in presentation files are 60000ths of a degree. */
export const ANGLE_UNITS_PER_DEGREE = 60000;
/** Font sizes and exact spacings are written in hundredths of a point. */
export const HUNDREDTHS_PER_POINT = 100;
/** Percentages are written in thousandths of a percent. */
export const THOUSANDTHS_PER_PERCENT = 1000;
/** 100 %, as it is written. */
export const PERCENT_SCALE = 100 * THOUSANDTHS_PER_PERCENT;

export const RADIANS_PER_DEGREE = Math.PI / 180;

/**
 * By how much a turned box grows in its own width and height when all around it grows across and down. One that lies on
 * its side is as wide as it looks tall.
 */
export function ownGrowth(rotationDeg: number, across: number, down: number): [width: number, height: number] {
  const isOnItsSide = Math.abs(Math.sin(rotationDeg * RADIANS_PER_DEGREE)) > Math.SQRT1_2;
  return isOnItsSide ? [down, across] : [across, down];
}
/** In bytes. */
export const MIB = 1024 * 1024;

export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes}B`;
  const [value, unit] = bytes < MIB ? [bytes / 1024, "KB"] : [bytes / MIB, "MB"];
  return `${value.toFixed(value >= 10 ? 0 : 1)}${unit}`;
}
