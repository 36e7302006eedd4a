/** The times at which a scheduled task runs. */
import { z } from "zod";
import { isTimeZone } from "./wall-clock.ts";

/** The shortest interval of a task. */
const MIN_INTERVAL_MS = 1000;

/** Times are milliseconds since the epoch. */
const time = z.number().int();
/** The time after which the task no longer runs. */
const endAt = time.optional();

export const ScheduleTriggerSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("once"), fireAt: time }),
  z.object({ type: z.literal("interval"), ms: z.int().min(MIN_INTERVAL_MS), endAt }),
  z.object({
    type: z.literal("cron"),
    /** Five fields, or six of which the first is the second. */
    expression: z.string().trim().min(1).max(200),
    /** An IANA time zone. The computer's own if it is left out. */
    timezone: z.string().refine(isTimeZone).optional(),
    endAt,
  }),
]);
export type ScheduleTrigger = z.infer<typeof ScheduleTriggerSchema>;

export function endOf(trigger: ScheduleTrigger): number | undefined {
  return trigger.type === "once" ? undefined : trigger.endAt;
}
