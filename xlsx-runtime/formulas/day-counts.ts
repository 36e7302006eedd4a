/** Converts dates between the 1900 and the 1904 date system. */
import { getFormatInfo } from "numfmt";

/** The day on which the count from 1904 begins, in the count from 1900. */
export const DAYS_FROM_1900 = 1462;

/** The last day that a date can have, in the year 9999. */
export const LAST_DAY = 2_958_465;

/** False for a mere time, such as that of [h]:mm, which is as long in either count. */
export function showsDays(pattern: string): boolean {
  return /^date/.test(getFormatInfo(pattern).type);
}

/** Whether a format shows the time of day or a duration. */
export function showsTimes(pattern: string): boolean {
  return getFormatInfo(pattern).type === "time";
}
