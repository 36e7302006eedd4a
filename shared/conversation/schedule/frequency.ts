/** The triggers that the task form can show. Others are changed by asking an agent. */
import { twoDigits } from "../../index.ts";
import { cronFieldMatches, isAny, isNthWeekday, normaliseWeekday, WEEKDAY_NAMES } from "./cron-fields.ts";
import { parseCron } from "./cron-time.ts";
import { dateTimeText, timeOfText } from "./date-text.ts";
import type { ScheduleTrigger } from "./trigger.ts";
import { ownTimeZone } from "./wall-clock.ts";

/** Units from the largest to the smallest. */
const UNIT_MS = { day: 86_400_000, hour: 3_600_000, minute: 60_000 } as const;
export type IntervalUnit = keyof typeof UNIT_MS;
export const INTERVAL_UNITS: readonly IntervalUnit[] = ["minute", "hour", "day"];

interface Ending {
  readonly endAt?: number;
}

/** `time` has the form "HH:mm:ss". */
export type TaskFrequency =
  | { readonly type: "once"; readonly executeTime: string }
  | ({ readonly type: "interval"; readonly interval: number; readonly unit: IntervalUnit } & Ending)
  | ({ readonly type: "daily"; readonly time: string } & Ending)
  /** Weekdays from "1" (Monday) to "7" (Sunday), in this order. */
  | ({ readonly type: "weekday"; readonly time: string; readonly weekdays: readonly string[] } & Ending);

const WEEKDAYS = ["1", "2", "3", "4", "5", "6", "7"] as const;
const SUNDAY = "7";

/** Undefined for a field that isn't a plain list of numbers. */
export function parseCronWeekdays(field: string): string[] | undefined {
  const text = field.trim();
  if (!text || /[*?/-]/.test(text)) return undefined;
  const days = text.split(",").flatMap((item) => item.trim() || []);
  if (days.some((day) => !/^[0-7]$/.test(day))) return undefined;
  return WEEKDAYS.filter((day) => days.includes(day) || (day === SUNDAY && days.includes("0")));
}

/** Lists each weekday of an expression by itself, which the form can show. */
export function withListedWeekdays(expression: string): string {
  const dayOfWeek = parseCron(expression)?.dayOfWeek ?? "*";
  if (isAny(dayOfWeek) || isNthWeekday(dayOfWeek)) return expression;
  const days = WEEKDAYS.map((day) => Number(day) % 7).filter((day) =>
    cronFieldMatches(dayOfWeek, day, 0, 6, WEEKDAY_NAMES, normaliseWeekday),
  );
  const fields = expression.trim().split(/\s+/);
  const before = fields.slice(0, fields.length === 5 ? 4 : 5);
  return days.length > 0 ? [...before, days.join(",")].join(" ") : expression;
}

export function intervalOf(ms: number): { interval: number; unit: IntervalUnit } | undefined {
  const [unit, length] = Object.entries(UNIT_MS).find(([, one]) => ms >= one && ms % one === 0) ?? [];
  const known = INTERVAL_UNITS.find((one) => one === unit);
  return known && length ? { interval: ms / length, unit: known } : undefined;
}

function plainNumber(field: string, max: number): number | undefined {
  const value = /^\d{1,2}$/.test(field) ? Number(field) : undefined;
  return value !== undefined && value <= max ? value : undefined;
}

export function triggerToFrequency(trigger: ScheduleTrigger, zone = ownTimeZone()): TaskFrequency | undefined {
  if (trigger.type === "once") return { type: "once", executeTime: dateTimeText(trigger.fireAt) };
  const ending = trigger.endAt ? { endAt: trigger.endAt } : {};
  if (trigger.type === "interval") {
    const interval = intervalOf(trigger.ms);
    return interval && { type: "interval", ...interval, ...ending };
  }
  if (trigger.timezone && zone && trigger.timezone !== zone) return undefined;
  if (trigger.expression.trim().split(/\s+/).length > 6) return undefined;
  const record = parseCron(trigger.expression);
  const minute = plainNumber(record?.minute ?? "", 59);
  const hour = plainNumber(record?.hour ?? "", 23);
  if (record?.second !== "0" || minute === undefined || hour === undefined) return undefined;
  if (record.dayOfMonth !== "*" || record.month !== "*") return undefined;
  const time = [hour, minute, 0].map(twoDigits).join(":");
  if (record.dayOfWeek === "*" || record.dayOfWeek === "?") return { type: "daily", time, ...ending };
  const weekdays = parseCronWeekdays(record.dayOfWeek);
  if (!weekdays?.length) return undefined;
  return weekdays.length === WEEKDAYS.length
    ? { type: "daily", time, ...ending }
    : { type: "weekday", time, weekdays, ...ending };
}

/** `zone` is null for a trigger without a time zone. */
export function frequencyToTrigger(
  { frequency }: { readonly frequency: TaskFrequency },
  zone: string | null | undefined = ownTimeZone(),
): ScheduleTrigger {
  if (frequency.type === "once") return { type: "once", fireAt: timeOfText(frequency.executeTime) };
  const ending = frequency.endAt ? { endAt: frequency.endAt } : {};
  if (frequency.type === "interval")
    return { type: "interval", ms: frequency.interval * UNIT_MS[frequency.unit], ...ending };
  const [hour, minute] = frequency.time.split(":").map(Number);
  const weekdays = frequency.type === "weekday" ? frequency.weekdays.map((day) => Number(day) % 7).join(",") : "*";
  return {
    type: "cron",
    expression: `${minute} ${hour} * * ${weekdays}`,
    ...(zone && { timezone: zone }),
    ...ending,
  };
}
