/** Computes when a cron expression fires. */
import {
  cronFieldMatches,
  expandCronField,
  isAny,
  isNthWeekday,
  MONTH_NAMES,
  normaliseWeekday,
  parseNthWeekday,
  tidy,
  WEEKDAY_NAMES,
} from "./cron-fields.ts";
import { timeOfWall, wallTimeAt } from "./wall-clock.ts";

export interface CronRecord {
  readonly second: string;
  readonly minute: string;
  readonly hour: string;
  readonly dayOfMonth: string;
  readonly month: string;
  readonly dayOfWeek: string;
}

/** Undefined if there are fewer than five fields. Fields after the sixth are ignored. */
export function parseCron(expression: string): CronRecord | undefined {
  const fields = expression.trim().split(/\s+/);
  if (fields.length === 5) fields.unshift("0");
  const [second, minute, hour, dayOfMonth, month, dayOfWeek] = fields;
  return second && minute && hour && dayOfMonth && month && dayOfWeek
    ? { second, minute, hour, dayOfMonth, month, dayOfWeek }
    : undefined;
}

/** Tells whether an expression fires on a day. `date` is a time on that day in this computer's time zone. */
export function cronDateMatches({ month, dayOfMonth, dayOfWeek }: CronRecord, date: Date): boolean {
  if (!cronFieldMatches(month, date.getMonth() + 1, 1, 12, MONTH_NAMES)) return false;
  const day = date.getDate();
  const dayMatches = cronFieldMatches(dayOfMonth, day, 1, 31);
  if (isNthWeekday(dayOfWeek)) {
    const nth = parseNthWeekday(dayOfWeek);
    return dayMatches && nth?.weekday === date.getDay() && nth.ordinal === Math.ceil(day / 7);
  }
  const weekdayMatches = cronFieldMatches(dayOfWeek, date.getDay(), 0, 6, WEEKDAY_NAMES, normaliseWeekday);
  // If both days are restricted, cron fires when either of them matches.
  const bothGiven = !isAny(tidy(dayOfMonth)) && !isAny(tidy(dayOfWeek));
  return bothGiven ? dayMatches || weekdayMatches : dayMatches && weekdayMatches;
}

/** The first time later than `after`. Undefined if there is none within the horizon. */
export function findNextCronTime(
  record: CronRecord,
  after: number,
  horizonDays = 370,
  timeZone?: string,
): number | undefined {
  const hours = expandCronField(record.hour, 0, 23);
  const minutes = expandCronField(record.minute, 0, 59);
  const seconds = expandCronField(record.second, 0, 59);
  if (hours.length === 0 || minutes.length === 0 || seconds.length === 0) return undefined;

  const start = wallTimeAt(Math.floor(after / 1000 + 1) * 1000, timeZone);
  for (let days = 0; days <= horizonDays; days++) {
    // Noon exists on every day, since clocks are only changed at night.
    const date = new Date(start.year, start.month, start.day + days, 12);
    if (!cronDateMatches(record, date)) continue;
    const day = { year: date.getFullYear(), month: date.getMonth(), day: date.getDate() };
    for (const hour of hours) {
      if (days === 0 && hour < start.hour) continue;
      const inFirstHour = days === 0 && hour === start.hour;
      for (const minute of minutes) {
        if (inFirstHour && minute < start.minute) continue;
        const inFirstMinute = inFirstHour && minute === start.minute;
        for (const second of seconds) {
          if (inFirstMinute && second < start.second) continue;
          const time = timeOfWall({ ...day, hour, minute, second }, timeZone);
          if (time > after) return time;
        }
      }
    }
  }
  return undefined;
}
