/** What became of the times at which scheduled tasks were due. A run's id is the key with which its prompt was sent. */
import type { ScheduleOutcome, ScheduleRun } from "../../shared/conversation/index.ts";
import type { Backend } from "../state.ts";
import { waitingMessages, withdrawWaiting } from "../turns/queue.ts";

/** Of one task. */
const KEPT_RUNS = 1000;

const NEVER_BEGAN = "轮到它之前，程序退出了。";

interface Wanted {
  readonly taskId?: string | undefined;
  readonly since?: number | undefined;
  readonly limit: number;
}

/** The latest first. */
export function latestRuns({ store }: Backend, { taskId, since = 0, limit }: Wanted): ScheduleRun[] {
  return store.records(
    `SELECT record FROM schedule_runs WHERE (?1 IS NULL OR schedule_id = ?1) AND started_at >= ?2
     ORDER BY position DESC LIMIT ?3`,
    taskId ?? null,
    since,
    limit,
  );
}

export function saveRun({ store, pages }: Backend, run: ScheduleRun): void {
  store.transaction(() => {
    store.run(
      `INSERT INTO schedule_runs (id, schedule_id, started_at, is_running, record) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT (id) DO UPDATE SET started_at = excluded.started_at, is_running = excluded.is_running, record = excluded.record`,
      run.id,
      run.taskId,
      run.startedAt,
      run.outcome === "running",
      JSON.stringify(run),
    );
    store.run(
      `DELETE FROM schedule_runs WHERE schedule_id = ?1 AND position <=
       (SELECT position FROM schedule_runs WHERE schedule_id = ?1 ORDER BY position DESC LIMIT 1 OFFSET ?2)`,
      run.taskId,
      KEPT_RUNS,
    );
  });
  pages.emit("schedules_changed", {});
}

/** Does nothing for a message that no scheduled task has sent. */
export function endRun(backend: Backend, id: string, outcome: ScheduleOutcome, reason?: string): void {
  const [run] = backend.store.records<ScheduleRun>("SELECT record FROM schedule_runs WHERE id = ? AND is_running", id);
  if (run) saveRun(backend, { ...run, outcome, ...(reason && { reason }) });
}

/** Those whose prompt the person has taken out of its queue, or deleted with its thread, will never end by themselves. */
export function closeWithdrawnRuns(backend: Backend): void {
  for (const run of runningOnes(backend)) if (!isUnderWay(backend, run)) endRun(backend, run.id, "stopped");
}

/** The task's run whose prompt still waits for its turn, or is being answered. */
export function runUnderWay(backend: Backend, taskId: string): ScheduleRun | undefined {
  closeWithdrawnRuns(backend);
  return runningOnes(backend).find((run) => run.taskId === taskId);
}

function runningOnes({ store }: Backend): ScheduleRun[] {
  return store.records("SELECT record FROM schedule_runs WHERE is_running");
}

function isUnderWay(backend: Backend, run: ScheduleRun): boolean {
  const turn = backend.turns.get(run.threadId ?? "");
  return turn?.request.idempotencyKey === run.id || queuedAs(backend, run) !== undefined;
}

/** At start: those that the last backend left. */
export function closeLeftRuns(backend: Backend): void {
  for (const run of runningOnes(backend)) {
    const queued = queuedAs(backend, run);
    // The queue waits for the person now, and the task's next time must not wait with it.
    if (queued) withdrawWaiting(backend, run.threadId ?? "", queued.id);
    if (queued) endRun(backend, run.id, "skipped", NEVER_BEGAN);
    else endRun(backend, run.id, "interrupted");
  }
}

function queuedAs(backend: Backend, { id, threadId = "" }: ScheduleRun) {
  return waitingMessages(backend, threadId).find(({ idempotencyKey }) => idempotencyKey === id);
}
