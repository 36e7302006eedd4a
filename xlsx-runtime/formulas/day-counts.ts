/** Converts dates between the 1900 and the 1904 date system. */
import { getFormatInfo } from "numfmt";

/** The date on which the 1904 system begins, as a number of the 1900 system. */
export const DAYS_FROM_1900 = 1462;

/** The last valid date, which is in the year 9999. */
export const LAST_DAY = 2_958_465;

/** Whether a format shows a date. Times and durations are the same in both systems. */
export function showsDays(pattern: string): boolean {
  return /^date/.test(getFormatInfo(pattern).type);
}

/** Whether a format shows the time of day or a duration. */
export function showsTimes(pattern: string): boolean {
  return getFormatInfo(pattern).type === "time";
}
