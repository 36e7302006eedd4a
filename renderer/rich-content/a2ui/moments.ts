import { clockText, dateText } from "../../../shared/conversation/index.ts";

/** Dates and times in the format of inputs: "2026-03-09", "14:30" or "2026-03-09T14:30", in local time. */
export interface MomentParts {
  readonly date: boolean;
  readonly time: boolean;
}

export function writeMoment(moment: Date, { date, time }: MomentParts): string {
  return [date && dateText(moment), time && clockText(moment)].filter(Boolean).join("T");
}

/** Finds invalid texts. `new Date` would accept "2026-02-30" as a day in March, and also "2026-3". */
function isNoMoment(text: string): boolean {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text) ?? [];
  if (day) return new Date(Date.UTC(Number(year), Number(month) - 1, Number(day))).getUTCDate() !== Number(day);
  return /^[\d\s/.:-]*$/.test(text) && !/^\d\d:\d\d/.test(text);
}

export function readMoment(text: string): Date | undefined {
  if (isNoMoment(text)) return undefined;
  // `Date` would parse a date without a time as UTC, and can't parse a time alone.
  const full = /^\d{4}-\d\d-\d\d$/.test(text) ? `${text}T00:00` : /^\d\d:\d\d/.test(text) ? `2000-01-01T${text}` : text;
  const moment = new Date(full);
  return Number.isNaN(moment.getTime()) ? undefined : moment;
}

/** Parses forms such as "2026/3/9 9:30" and "2026年3月9日". Undefined for dates and times that don't exist. */
export function readTypedMoment(text: string, parts: MomentParts): Date | undefined {
  const numbers = [...(text.match(/\d+/g) ?? [])].map((number) => number.padStart(2, "0"));
  const day = parts.date ? numbers.splice(0, 3).join("-") : "";
  if (day && numbers.length === 0 && parts.time) numbers.push("00", "00");
  const written = [day, numbers.join(":")].filter(Boolean).join("T");
  const moment = readMoment(written);
  return moment && writeMoment(moment, parts) === written ? moment : undefined;
}

/** The days of the six weeks around a month, beginning with a Sunday. */
export function daysAround(month: Date): Date[] {
  const [year, index] = [month.getFullYear(), month.getMonth()];
  const lead = new Date(year, index, 1).getDay();
  return Array.from({ length: 42 }, (_, day) => new Date(year, index, day + 1 - lead));
}
