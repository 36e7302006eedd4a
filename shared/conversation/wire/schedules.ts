/** Scheduled tasks: prompts that the backend runs at set times, each in a thread. */
import { z } from "zod";
import { ScheduleTriggerSchema } from "../schedule/trigger.ts";

export const SCHEDULE_NAME_MAX_LENGTH = 100;
export const SCHEDULE_PROMPT_MAX_LENGTH = 20_000;

/** "interrupted": the program ended meanwhile. "skipped": its time came, but it did not begin. */
const ScheduleOutcomeSchema = z.enum(["running", "completed", "failed", "stopped", "interrupted", "skipped"]);
export type ScheduleOutcome = z.infer<typeof ScheduleOutcomeSchema>;

export const ScheduleRunSchema = z.object({
  id: z.string(),
  taskId: z.string(),
  /** Of one that was skipped: when it should have begun. */
  startedAt: z.number(),
  outcome: ScheduleOutcomeSchema,
  threadId: z.string().optional(),
  /** For people: why it was skipped, or could not begin. */
  reason: z.string().optional(),
});
export type ScheduleRun = z.infer<typeof ScheduleRunSchema>;

export const ScheduleTaskRecordSchema = z.object({
  id: z.string(),
  /** "dynamic" ones were made by the person or an agent, and can be deleted. */
  source: z.string(),
  /** Without it, the first run makes a thread. */
  deliveryThreadId: z.string().optional(),
  threadTitle: z.string().optional(),
  display: z.object({ label: z.string().optional(), description: z.string().optional() }),
  trigger: ScheduleTriggerSchema,
  /** "ended": no run will come. "thread-deleted": it would run, but the thread that was chosen is gone or in the trash. */
  triggerState: z.enum(["active", "ended", "thread-deleted"]).optional(),
  enabled: z.boolean(),
  /** Whether it will run as things are. */
  effectiveEnabled: z.boolean(),
  nextFireAt: z.number().optional(),
  lastRun: z
    .object({
      id: z.string(),
      /** The room of its thread. */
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
  /** The thread that gets the results. Null: one of its own, made by the first run. */
  sessionId: z.string().nullable(),
});
export type ScheduleSettings = z.infer<typeof ScheduleSettingsSchema>;
