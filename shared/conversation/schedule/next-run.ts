import { findNextCronTime, parseCron } from "./cron-time.ts";
import { endOf, type ScheduleTrigger } from "./trigger.ts";

/**
 * The next run after `now`. A cron trigger is computed in its own time zone. A future time that the backend has told
 * comes first.
 */
export function computeNextRun(
  trigger: ScheduleTrigger,
  now = Date.now(),
  serverNextFireAt?: number | null,
): number | undefined {
  if (serverNextFireAt && serverNextFireAt > now) return serverNextFireAt;
  return beforeEnd(trigger, timeAfter(trigger, now));
}

function timeAfter(trigger: ScheduleTrigger, now: number): number | undefined {
  if (trigger.type === "interval") return now + trigger.ms;
  if (trigger.type === "once") return trigger.fireAt > now ? trigger.fireAt : undefined;
  const record = parseCron(trigger.expression);
  return record && findNextCronTime(record, now, undefined, trigger.timezone);
}

/** The next run after `now` of a task whose last run was at `anchor`. Intervals are counted from there. */
export function followingRun(trigger: ScheduleTrigger, now: number, anchor: number | null): number | undefined {
  return trigger.type === "interval"
    ? beforeEnd(trigger, nextIntervalOccurrence({ trigger }, now, anchor))
    : computeNextRun(trigger, now);
}

/** Undefined if the time is later than the trigger's end. */
function beforeEnd(trigger: ScheduleTrigger, time: number | undefined): number | undefined {
  return time !== undefined && time > (endOf(trigger) ?? Infinity) ? undefined : time;
}

interface Recurring {
  readonly trigger: ScheduleTrigger;
  readonly lastRunAt?: number | null;
}

/** The next run of an interval task. Intervals are counted from `anchor`, or else from the last run. */
export function nextIntervalOccurrence(
  { trigger, lastRunAt }: Recurring,
  now: number,
  anchor?: number | null,
): number | undefined {
  if (trigger.type !== "interval" || !Number.isFinite(trigger.ms) || trigger.ms <= 0) return undefined;
  const base = [anchor, lastRunAt].find((time) => typeof time === "number" && Number.isFinite(time)) ?? now;
  return base >= now ? base + trigger.ms : base + (Math.floor((now - base) / trigger.ms) + 1) * trigger.ms;
}
