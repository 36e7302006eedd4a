/** Font sizes and exact spacings are written in hundredths of a point. */
export const HUNDREDTHS_PER_POINT = 100;
/** Text percentages are written in thousandths of a percent, and held as percent. */
export const THOUSANDTHS_PER_PERCENT = 1000;
