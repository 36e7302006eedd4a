import { formatMoment } from "../screen-kit/index.ts";

/** Formats the date of a wish. Empty if the service has given none. */
export function wishTime(text: string): string {
  const time = Date.parse(text);
  return Number.isNaN(time) ? "" : formatMoment(time);
}
