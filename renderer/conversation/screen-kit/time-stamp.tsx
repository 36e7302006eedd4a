import { Icon } from "../../ui-kit/index.ts";
import styles from "./time-stamp.module.css";

const TIME = new Intl.DateTimeFormat("zh-CN", { hour: "2-digit", minute: "2-digit", hourCycle: "h23" });
const DAY = new Intl.DateTimeFormat("zh-CN", { month: "long", day: "numeric" });
const DATE = new Intl.DateTimeFormat("zh-CN", { dateStyle: "long" });

function formatMessageTime(ms: number): string {
  return TIME.format(ms);
}

/** Formats a time. The date is shown only as far as it differs from today's. */
export function formatMoment(ms: number): string {
  const [then, now] = [new Date(ms), new Date()];
  if (then.toDateString() === now.toDateString()) return formatMessageTime(ms);
  return `${(then.getFullYear() === now.getFullYear() ? DAY : DATE).format(ms)} ${formatMessageTime(ms)}`;
}

const LIST_TIME = new Intl.DateTimeFormat("zh-CN", {
  year: "numeric",
  month: "2-digit",
  day: "2-digit",
  hour: "2-digit",
  minute: "2-digit",
  second: "2-digit",
  hourCycle: "h23",
});

/** Formats a time like "2024/03/05 09:07:03". */
export function formatListTime(time: number | string): string | undefined {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? undefined : LIST_TIME.format(date);
}

export function TimeStamp({ time }: { readonly time: number }) {
  return (
    <span className={styles.stamp}>
      <Icon name="clock" size={12} />
      <time dateTime={new Date(time).toISOString()} title={formatListTime(time)}>
        {formatMoment(time)}
      </time>
    </span>
  );
}
