/** Lengths in presentation files are English Metric Units. */
export const EMU_PER_PT = 12700;
/** At 96 dpi. */
export const EMU_PER_PX = 9525;
/** Angles in presentation files are 60000ths of a degree. */
export const ANGLE_UNITS_PER_DEGREE = 60000;
