/** Converts between times and what clocks show in a time zone, by default in this computer's. */

interface WallTime {
  readonly year: number;
  /** The month from 0 to 11, as in `Date`. */
  readonly month: number;
  /** The day may lie beyond the end of the month. */
  readonly day: number;
  readonly hour: number;
  readonly minute: number;
  readonly second: number;
}

const formats = new Map<string, Intl.DateTimeFormat>();

function formatOf(timeZone: string): Intl.DateTimeFormat {
  let format = formats.get(timeZone);
  if (!format) {
    const number = "numeric";
    const fields = { year: number, month: number, day: number, hour: number, minute: number, second: number } as const;
    format = new Intl.DateTimeFormat("en-US", { ...fields, timeZone, hourCycle: "h23", calendar: "gregory" });
    formats.set(timeZone, format);
  }
  return format;
}

export function isTimeZone(name: string): boolean {
  try {
    return Boolean(formatOf(name));
  } catch {
    return false;
  }
}

export function ownTimeZone(): string | undefined {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || undefined;
}

export function wallTimeAt(time: number, timeZone?: string): WallTime {
  if (timeZone === undefined) {
    const date = new Date(time);
    return {
      year: date.getFullYear(),
      month: date.getMonth(),
      day: date.getDate(),
      hour: date.getHours(),
      minute: date.getMinutes(),
      second: date.getSeconds(),
    };
  }
  const parts = new Map(
    formatOf(timeZone)
      .formatToParts(time)
      .map(({ type, value }) => [type, Number(value)]),
  );
  const field = (type: Intl.DateTimeFormatPartTypes) => parts.get(type) ?? 0;
  return {
    year: field("year"),
    month: field("month") - 1,
    day: field("day"),
    hour: field("hour"),
    minute: field("minute"),
    second: field("second"),
  };
}

/** The time at which clocks show this. If they are put forward over it, the time that they show instead. */
export function timeOfWall({ year, month, day, hour, minute, second }: WallTime, timeZone?: string): number {
  if (timeZone === undefined) return new Date(year, month, day, hour, minute, second).getTime();
  const wanted = Date.UTC(year, month, day, hour, minute, second);
  const guess = wanted - offsetAt(wanted, timeZone);
  const time = wanted - offsetAt(guess, timeZone);
  return time + offsetAt(time, timeZone) === wanted ? time : Math.max(guess, time);
}

/** The difference between the time zone and universal time, in milliseconds. */
function offsetAt(time: number, timeZone: string): number {
  const { year, month, day, hour, minute, second } = wallTimeAt(time, timeZone);
  return Date.UTC(year, month, day, hour, minute, second) - Math.floor(time / 1000) * 1000;
}
