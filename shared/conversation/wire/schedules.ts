/** Scheduled tasks: prompts that the backend runs at certain times, each in a thread. */
import { z } from "zod";
import { ScheduleTriggerSchema } from "../schedule/trigger.ts";

export const SCHEDULE_NAME_MAX_LENGTH = 100;
export const SCHEDULE_PROMPT_MAX_LENGTH = 20_000;

/** "interrupted": the program was closed during the run. "skipped": the run didn't begin at its time. */
const ScheduleOutcomeSchema = z.enum(["running", "completed", "failed", "stopped", "interrupted", "skipped"]);
export type ScheduleOutcome = z.infer<typeof ScheduleOutcomeSchema>;

export const ScheduleRunSchema = z.object({
  id: z.string(),
  taskId: z.string(),
  /** For a skipped run, the time at which it should have begun. */
  startedAt: z.number(),
  outcome: ScheduleOutcomeSchema,
  threadId: z.string().optional(),
  /** Why the run was skipped or could not begin, as a message for people. */
  reason: z.string().optional(),
});
export type ScheduleRun = z.infer<typeof ScheduleRunSchema>;

export const ScheduleTaskRecordSchema = z.object({
  id: z.string(),
  /** "dynamic" tasks were made by the person or an agent, and can be deleted. */
  source: z.string(),
  /** The thread for the results. If there is none, the first run creates one. */
  deliveryThreadId: z.string().optional(),
  threadTitle: z.string().optional(),
  display: z.object({ label: z.string().optional(), description: z.string().optional() }),
  trigger: ScheduleTriggerSchema,
  /** "ended": there are no more runs. "thread-deleted": the chosen thread no longer exists or is in the trash. */
  triggerState: z.enum(["active", "ended", "thread-deleted"]).optional(),
  enabled: z.boolean(),
  /** Whether the task is enabled and still has runs. */
  effectiveEnabled: z.boolean(),
  nextFireAt: z.number().optional(),
  lastRun: z
    .object({
      id: z.string(),
      /** The socket room of the thread. */
      subject_key: z.string().optional(),
      started_at: z.number(),
      outcome: ScheduleOutcomeSchema,
    })
    .optional(),
});
export type ScheduleTaskRecord = z.infer<typeof ScheduleTaskRecordSchema>;

export const ScheduleSettingsSchema = z.object({
  taskName: z.string().trim().min(1).max(SCHEDULE_NAME_MAX_LENGTH),
  prompt: z.string().trim().min(1).max(SCHEDULE_PROMPT_MAX_LENGTH),
  trigger: ScheduleTriggerSchema,
  enabled: z.boolean(),
  /** The thread for the results. If it is null, the first run creates one. */
  sessionId: z.string().nullable(),
});
export type ScheduleSettings = z.infer<typeof ScheduleSettingsSchema>;
