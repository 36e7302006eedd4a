/** Days and times as texts that sort, in this computer's time. */

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** "2026-01-05", which also tells one day from another. */
export function dateText(time: number | Date): string {
  const date = new Date(time);
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join("-");
}

/** "09:00". */
export function clockText(time: number | Date): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(":");
}

/** "2026-01-05 09:00". */
export function dateTimeText(time: number | Date): string {
  return `${dateText(time)} ${clockText(time)}`;
}

/** What `dateTimeText` has written; `NaN` for anything that is no time. */
export function timeOfText(text: string): number {
  return new Date(text.trim().replace(" ", "T")).getTime();
}
