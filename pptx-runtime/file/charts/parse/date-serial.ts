/** Date categories are cached as day numbers of the 1900 date system, with the format of their cells. */
import { format, isDateFormat } from "numfmt";

/** Formats a day number. Undefined if it is no date, or the format isn't one for dates. */
export function dateText(serial: number | undefined, code: string | undefined): string | undefined {
  if (serial === undefined || serial < 0 || !code) return undefined;
  try {
    return isDateFormat(code) ? format(code, serial) : undefined;
  } catch {
    return undefined;
  }
}

export function writesDates(code: string | undefined): boolean {
  return dateText(1, code) !== undefined;
}
