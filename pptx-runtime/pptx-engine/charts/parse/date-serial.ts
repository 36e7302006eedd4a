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
  const fields: Record<string, string> = {
    yyyy: String(year),
    yy: twoDigits(year % 100),
    mmmm: monthName,
    mmm: monthName.slice(0, 3),
    mm: twoDigits(month),
    m: String(month),
    dd: twoDigits(day),
    d: String(day),
  };
  return format
    .replaceAll("\\", "")
    .replace(/yyyy|yy|m{2,4}|dd|(?<![a-z])[md](?![a-z])/gi, (field) => fields[field.toLowerCase()] ?? field);
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
