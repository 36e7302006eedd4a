import { formatMoment } from "../screen-kit/index.ts";

/** Empty where the service gave no date. */
export function wishTime(text: string): string {
  const time = Date.parse(text);
  return Number.isNaN(time) ? "" : formatMoment(time);
}
