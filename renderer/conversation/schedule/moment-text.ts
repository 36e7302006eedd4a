import { clockText, dateText } from "../../../shared/conversation/index.ts";
import { formatMoment } from "../screen-kit/index.ts";
import { t } from "./texts.ts";

/** A date and time in words. Near dates are called by their name, such as tomorrow. */
export function momentText(time: number): string {
  const now = new Date();
  const dayAway = (days: number) => dateText(new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, 12));
  const near = [t.yesterdayAt, t.todayAt, t.tomorrowAt].find((_, at) => dayAway(at - 1) === dateText(time));
  return near?.({ time: clockText(time) }) ?? formatMoment(time);
}
