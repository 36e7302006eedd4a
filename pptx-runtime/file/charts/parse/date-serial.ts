/** Date categories are cached as day numbers of the 1900 date system, with the format of their cells. */

const UNIX_EPOCH_SERIAL = 25569;
const MS_PER_DAY = 86_400_000;
const MONTHS = "January February March April May June July August September October November December".split(" ");

export function isDateFormat(format: string): boolean {
  return /[ymd]/i.test(format) && !/[#0?]/.test(format);
}

/** Fills in a format's year, month and day fields; absent for a serial beyond the calendar. */
export function formatDateSerial(serial: number, format: string): string | undefined {
  const date = new Date((serial - UNIX_EPOCH_SERIAL) * MS_PER_DAY);
  const monthName = MONTHS[date.getUTCMonth()];
  if (monthName === undefined) return undefined;
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate()];
  // Longer fields go first: a lone letter is a field once its neighbours have become digits.
  return format
    .replaceAll("\\", "")
    .replace(/yyyy/gi, String(year))
    .replace(/yy/gi, twoDigits(year % 100))
    .replace(/mmmm/gi, monthName)
    .replace(/mmm/gi, monthName.slice(0, 3))
    .replace(/mm/gi, twoDigits(month))
    .replace(/(?<![a-z])m(?![a-z])/gi, String(month))
    .replace(/dd/gi, twoDigits(day))
    .replace(/(?<![a-z])d(?![a-z])/gi, String(day));
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
