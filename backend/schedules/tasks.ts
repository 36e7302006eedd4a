/** Stores scheduled tasks. All pages and the scheduler are notified of changes. */
import { randomUUID } from "node:crypto";
import {
  computeNextRun,
  type ScheduleSettings,
  type ScheduleTaskRecord,
  type Thread,
  threadRoom,
} from "../../shared/conversation/index.ts";
import { compact, isSameJson } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { findThread } from "../threads/index.ts";
import { latestRuns } from "./runs.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The scheduler, which is woken whenever a task's time has changed. */
    readonly scheduler: { wake(): void };
  }
}

export interface StoredSchedule extends Omit<ScheduleSettings, "sessionId"> {
  readonly id: string;
  /** The thread for the results. */
  readonly threadId?: string | undefined;
  /** A run has created that thread. If the person deletes it, the next run creates another. */
  readonly ownsThread?: boolean | undefined;
  /** When the next run is due. Absent while the task is switched off, and when there are no more runs. */
  readonly dueAt?: number | undefined;
}

/** The tasks, with the latest first. */
export function allSchedules({ store }: Backend): StoredSchedule[] {
  return store.records("SELECT record FROM schedules ORDER BY position DESC");
}

export function scheduleById({ store }: Backend, id: string): StoredSchedule {
  return (
    store.records<StoredSchedule>("SELECT record FROM schedules WHERE id = ?", id)[0] ?? refuse("SCHEDULE_NOT_FOUND")
  );
}

export function saveSchedule({ store, pages, scheduler }: Backend, schedule: StoredSchedule): void {
  store.save("schedules", schedule);
  pages.emit("schedules_changed", {});
  scheduler.wake();
}

export function createSchedule(backend: Backend, { sessionId, ...settings }: ScheduleSettings): ScheduleTaskRecord {
  const schedule = { ...settings, id: randomUUID(), threadId: sessionId && usableThread(backend, sessionId).id };
  return save(backend, { ...schedule, threadId: schedule.threadId ?? undefined, dueAt: firstTime(settings) });
}

export function changeSchedule(
  backend: Backend,
  id: string,
  { sessionId, ...change }: Partial<ScheduleSettings>,
): ScheduleTaskRecord {
  const before = scheduleById(backend, id);
  const changed = { ...before, ...change };
  const isSame = isSameJson(changed.trigger, before.trigger);
  const keepsTime = isSame && changed.enabled === before.enabled;
  return save(backend, {
    ...changed,
    ...(!keepsTime && { dueAt: firstTime(changed) }),
    ...(sessionId !== undefined && delivery(backend, before, sessionId)),
  });
}

export function deleteSchedule({ store, pages, scheduler }: Backend, id: string): void {
  if (store.run("DELETE FROM schedules WHERE id = ?", id) === 0) refuse("SCHEDULE_NOT_FOUND");
  pages.emit("schedules_changed", {});
  scheduler.wake();
}

function save(backend: Backend, schedule: StoredSchedule): ScheduleTaskRecord {
  saveSchedule(backend, schedule);
  return recordOf(backend, schedule);
}

function firstTime({ trigger, enabled }: Pick<ScheduleSettings, "trigger" | "enabled">): number | undefined {
  const time = computeNextRun(trigger) ?? refuse("SCHEDULE_ENDED");
  return enabled ? time : undefined;
}

function delivery(backend: Backend, before: StoredSchedule, sessionId: string | null): Partial<StoredSchedule> {
  if (sessionId === null) return before.ownsThread ? {} : { threadId: undefined };
  if (sessionId === before.threadId) return {};
  return { threadId: usableThread(backend, sessionId).id, ownsThread: undefined };
}

/** A thread, unless it was deleted or moved to the trash. */
function findUsableThread(backend: Backend, id: string | undefined): Thread | undefined {
  const thread = id === undefined ? undefined : findThread(backend, id);
  return thread?.deletedAt === undefined ? thread : undefined;
}

function usableThread(backend: Backend, id: string): Thread {
  return findUsableThread(backend, id) ?? refuse("THREAD_NOT_FOUND");
}

/** The thread for the task's next results. Undefined if a run has to create it first. */
export function deliveryThread(backend: Backend, { threadId, ownsThread }: StoredSchedule): Thread | undefined {
  if (threadId === undefined) return undefined;
  return ownsThread ? findUsableThread(backend, threadId) : usableThread(backend, threadId);
}

function stateOf(backend: Backend, { trigger, enabled, dueAt, threadId, ownsThread }: StoredSchedule) {
  if ((enabled ? dueAt : computeNextRun(trigger)) === undefined) return "ended";
  const hasPlace = threadId === undefined || ownsThread || findUsableThread(backend, threadId) !== undefined;
  return hasPlace ? "active" : "thread-deleted";
}

export function recordOf(backend: Backend, schedule: StoredSchedule): ScheduleTaskRecord {
  const { id, taskName, prompt, trigger, enabled, threadId, ownsThread, dueAt } = schedule;
  const triggerState = stateOf(backend, schedule);
  const thread = findUsableThread(backend, threadId);
  const effectiveEnabled = enabled && triggerState === "active";
  const [lastRun] = latestRuns(backend, { taskId: id, limit: 1 });
  return compact({
    id,
    source: "dynamic",
    deliveryThreadId: ownsThread ? thread?.id : threadId,
    threadTitle: thread?.title,
    display: { label: taskName, description: prompt },
    trigger,
    triggerState,
    enabled,
    effectiveEnabled,
    nextFireAt: effectiveEnabled ? dueAt : undefined,
    lastRun:
      lastRun &&
      compact({
        id: lastRun.id,
        subject_key: findUsableThread(backend, lastRun.threadId) && threadRoom(lastRun.threadId ?? ""),
        started_at: lastRun.startedAt,
        outcome: lastRun.outcome,
      }),
  });
}
