/** When a scheduled task runs. */
import { z } from "zod";
import { isTimeZone } from "./wall-clock.ts";

/** Whoever wants it more often wants a running program, not an answer. */
const SHORTEST_INTERVAL_MS = 1000;

/** Points in time are in epoch milliseconds. */
const time = z.number().int();
/** No run comes after it. */
const endAt = time.optional();

export const ScheduleTriggerSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("once"), fireAt: time }),
  z.object({ type: z.literal("interval"), ms: z.int().min(SHORTEST_INTERVAL_MS), endAt }),
  z.object({
    type: z.literal("cron"),
    /** Five fields, or six with the second first. */
    expression: z.string().trim().min(1).max(200),
    /** An IANA name. Without it, the computer's own. */
    timezone: z.string().refine(isTimeZone).optional(),
    endAt,
  }),
]);
export type ScheduleTrigger = z.infer<typeof ScheduleTriggerSchema>;

export function endOf(trigger: ScheduleTrigger): number | undefined {
  return trigger.type === "once" ? undefined : trigger.endAt;
}
