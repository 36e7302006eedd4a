/** Converts scheduled tasks between the backend's records and what the page shows. */
import {
  computeNextRun,
  dateTimeText,
  describeCronExpression,
  endOf,
  frequencyToTrigger,
  intervalOf,
  ownTimeZone,
  type ScheduleOutcome,
  type ScheduleSettings,
  type ScheduleTaskRecord,
  type ScheduleTrigger,
  type TaskFrequency,
  threadOfRoom,
  triggerToFrequency,
} from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export interface ScheduleTask {
  readonly taskId: string;
  readonly source: string;
  readonly trigger: ScheduleTrigger;
  readonly enabled: boolean;
  readonly effectiveEnabled: boolean;
  /** The thread that gets the results. Undefined until there is one. */
  readonly deliveryThreadId: string | undefined;
  readonly taskName: string;
  readonly prompt: string;
  readonly frequency: string;
  readonly effectiveTime: string;
  readonly status: "running" | "paused";
  readonly triggerState: NonNullable<ScheduleTaskRecord["triggerState"]>;
  readonly nextFireAt: number | null;
  readonly sessionName: string;
  readonly lastRunAt: number | null;
  readonly lastRunOutcome: ScheduleOutcome | null;
  /** The message with the last result. Undefined if the last run didn't start, or its thread was deleted. */
  readonly lastResult: { readonly runId: string; readonly threadId: string } | undefined;
}

/** Puts a title on a single line. */
export function cleanTitle(title = ""): string {
  return title.replace(/\s+/g, " ").trim();
}

const INTERVAL_TEXTS = { minute: t.everyMinutes, hour: t.everyHours, day: t.everyDays };

export function triggerText(trigger: ScheduleTrigger): string {
  if (trigger.type === "once") return t.once();
  if (trigger.type === "cron") return describeCronExpression(trigger.expression);
  const known = intervalOf(trigger.ms);
  return known ? INTERVAL_TEXTS[known.unit]({ n: known.interval }) : t.everySeconds({ n: trigger.ms / 1000 });
}

function effectiveTimeOf(trigger: ScheduleTrigger): string {
  if (trigger.type === "once") return dateTimeText(trigger.fireAt);
  const endAt = endOf(trigger);
  return endAt ? t.until({ time: dateTimeText(endAt) }) : t.always();
}

export function toScheduleTaskView(record: ScheduleTaskRecord): ScheduleTask {
  const { id, source, trigger, enabled, effectiveEnabled, display, lastRun, triggerState = "active" } = record;
  // The last run's thread isn't used instead: the next results may go to a thread of their own.
  const { deliveryThreadId } = record;
  const lastThreadId = threadOfRoom(lastRun?.subject_key);
  return {
    taskId: id,
    source,
    trigger,
    enabled,
    effectiveEnabled,
    deliveryThreadId,
    taskName: display.label?.trim() || id,
    prompt: display.description?.trim() || t.noDescription(),
    frequency: triggerText(trigger),
    effectiveTime: effectiveTimeOf(trigger),
    status: effectiveEnabled && triggerState === "active" ? "running" : "paused",
    triggerState,
    nextFireAt: record.nextFireAt ?? null,
    sessionName: cleanTitle(record.threadTitle) || (deliveryThreadId ?? "-"),
    lastRunAt: lastRun?.started_at ?? null,
    lastRunOutcome: lastRun?.outcome ?? null,
    lastResult: lastRun && lastThreadId ? { runId: lastRun.id, threadId: lastThreadId } : undefined,
  };
}

export function nextRunOf({ status, trigger, nextFireAt }: ScheduleTask, now = Date.now()): number | undefined {
  return status === "running" ? computeNextRun(trigger, now, nextFireAt) : undefined;
}

/** Sorts tasks by their next run. Paused tasks follow, and then ended ones. */
export function sortedByNextRun(tasks: readonly ScheduleTask[], now = Date.now()): ScheduleTask[] {
  const keyed = tasks.map((task) => {
    const next = nextRunOf(task, now);
    const bucket = next !== undefined ? 0 : task.triggerState === "ended" ? 2 : 1;
    return { task, bucket, time: next ?? -(task.lastRunAt ?? 0) };
  });
  return keyed.sort((a, b) => a.bucket - b.bucket || a.time - b.time).map(({ task }) => task);
}

/** The contents of the form. */
export interface TaskDraft {
  /** "custom" for a form that shows an existing task. */
  readonly source: "blank" | "template" | "custom";
  readonly taskName: string;
  readonly prompt: string;
  readonly frequency: TaskFrequency;
  readonly enabled: boolean;
  /** The thread that gets the results, or null for a thread of the task's own. */
  readonly sessionId: string | null;
}

export function settingsOf(draft: TaskDraft): ScheduleSettings {
  const { taskName, prompt, enabled, sessionId } = draft;
  return { taskName, prompt, enabled, sessionId, trigger: frequencyToTrigger(draft) };
}

type Editability =
  | { readonly editable: true; readonly reason: null; readonly draft: TaskDraft }
  | { readonly editable: false; readonly reason: string; readonly draft: null };

/** Whether the form can show a task. It knows only some of the times at which tasks can run. */
export function getTaskEditability(task: ScheduleTask, zone = ownTimeZone()): Editability {
  const frequency = triggerToFrequency(task.trigger, zone);
  if (!frequency) return { editable: false, reason: t.unsupported(), draft: null };
  const { taskName, prompt, enabled, deliveryThreadId = null } = task;
  const draft: TaskDraft = { source: "custom", taskName, prompt, frequency, enabled, sessionId: deliveryThreadId };
  return { editable: true, reason: null, draft };
}
