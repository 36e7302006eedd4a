/** The times of scheduled tasks, which the backend runs and the page shows. */
export { listCronFieldValues } from "./cron-fields.ts";
export { type CronRecord, cronDateMatches, parseCron } from "./cron-time.ts";
export { clockText, dateText, dateTimeText, timeOfText } from "./date-text.ts";
export { describeCronExpression } from "./describe-cron.ts";
export {
  frequencyToTrigger,
  INTERVAL_UNITS,
  type IntervalUnit,
  intervalOf,
  type TaskFrequency,
  triggerToFrequency,
  withListedWeekdays,
} from "./frequency.ts";
export { computeNextRun, followingRun } from "./next-run.ts";
export { endOf, type ScheduleTrigger, ScheduleTriggerSchema } from "./trigger.ts";
export { ownTimeZone } from "./wall-clock.ts";
