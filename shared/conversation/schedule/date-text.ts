/** Formats days and times in this computer's time zone, as texts that can be sorted. */
import { twoDigits } from "../../index.ts";

/** Formats a day like "2026-01-05". */
export function dateText(time: number | Date): string {
  const date = new Date(time);
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join("-");
}

/** Formats a time of day like "09:00". */
export function clockText(time: number | Date): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(":");
}

/** Formats a time like "2026-01-05 09:00". */
export function dateTimeText(time: number | Date): string {
  return `${dateText(time)} ${clockText(time)}`;
}

/** Parses a text that `dateTimeText` has written. `NaN` for anything else. */
export function timeOfText(text: string): number {
  return new Date(text.trim().replace(" ", "T")).getTime();
}
