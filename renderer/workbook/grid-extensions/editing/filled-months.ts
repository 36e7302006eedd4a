import { getFormatDateInfo } from "numfmt";
import { showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { dateOfSerial, serialOfDate } from "../../numbers/index.ts";

interface FilledDates {
  readonly pattern: string;
  /** Whether cells are filled upwards or to the left. */
  readonly isBackward: boolean;
  readonly date1904?: boolean | undefined;
}

/** The tolerance for equal times: a tenth of a second, as a fraction of a day. */
const SAME_TIME = 0.000_001;

const isEven = (numbers: readonly number[]) =>
  numbers.every((number, at) => at < 2 || number - (numbers[at - 1] ?? 0) === (numbers[1] ?? 0) - (numbers[0] ?? 0));

/**
 * The number of months by which a single date is continued, given by the smallest unit that its format shows. 0 for
 * days.
 */
function monthsShown(pattern: string): number {
  const { year, month, day } = getFormatDateInfo(pattern);
  if (day || !showsDays(pattern)) return 0;
  return month ? 1 : year ? 12 : 0;
}

/**
 * Continues dates that are whole months or years apart, on the same day of the month or on the last one. A day that a
 * shorter month lacks becomes its last day. Undefined for other dates.
 */
export function nextByMonth(
  serials: readonly number[],
  count: number,
  { pattern, isBackward, date1904 }: FilledDates,
): number[] | undefined {
  const [first = 0] = serials;
  const shown = monthsShown(pattern);
  const dates = serials.map((serial) => dateOfSerial(serial, date1904));
  const days = dates.map((date) => date.getUTCDate());
  const months = dates.map((date) => date.getUTCFullYear() * 12 + date.getUTCMonth());
  const step = serials.length > 1 ? (months[1] ?? 0) - (months[0] ?? 0) : isBackward ? -shown : shown;
  const hasOneTime = serials.every((serial) => Math.abs(serial - first - Math.round(serial - first)) < SAME_TIME);
  if (step === 0 || !isEven(months) || !hasOneTime) return undefined;

  const dateIn = (month: number, day: number) => new Date(Date.UTC(Math.floor(month / 12), month % 12, day));
  const lastDayOf = (month: number) => dateIn(month + 1, 0).getUTCDate();
  const areLast = months.every((month, at) => days[at] === lastDayOf(month));
  const day = areLast ? 31 : Math.max(...days);
  if (months.some((month, at) => days[at] !== Math.min(day, lastDayOf(month)))) return undefined;
  // 29 January and 28 February may be a month apart or thirty days, so such dates don't count as monthly.
  const isSure = areLast || shown > 0 || new Set(days).size === 1 || !isEven(serials);
  if (!isSure) return undefined;

  const last = months.at(-1) ?? 0;
  return Array.from({ length: count }, (_, at) => {
    const month = last + step * (at + 1);
    return serialOfDate(dateIn(month, Math.min(day, lastDayOf(month))), date1904) + (first - Math.floor(first));
  });
}

/** Continues a single time of day or duration by whole hours. */
export function nextByHour(
  serials: readonly number[],
  count: number,
  { pattern, isBackward }: FilledDates,
): number[] | undefined {
  const [only = 0] = serials;
  if (serials.length !== 1 || showsDays(pattern) || !getFormatDateInfo(pattern).hours) return undefined;
  const step = isBackward ? -1 : 1;
  return Array.from({ length: count }, (_, at) => {
    const time = only + (step * (at + 1)) / 24;
    // Cells can't show negative times, so the time before midnight is in the evening.
    return Number((time < -SAME_TIME ? time + Math.ceil(-time) : Math.max(0, time)).toPrecision(15));
  });
}
