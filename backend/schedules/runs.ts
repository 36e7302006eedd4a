/** Records the runs of scheduled tasks. A run's id is the key with which its prompt was sent. */
import type { ScheduleOutcome, ScheduleRun } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";

/** The number of runs that are kept of each task. */
const KEPT_RUNS = 1000;

interface Wanted {
  readonly taskId?: string | undefined;
  readonly since?: number | undefined;
  readonly limit: number;
}

/** The runs, with the latest first. */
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

/** Records the result of a run. Does nothing for a message that doesn't belong to a scheduled task. */
export function endRun(backend: Backend, id: string, outcome: ScheduleOutcome, reason?: string): void {
  const [run] = backend.store.records<ScheduleRun>("SELECT record FROM schedule_runs WHERE id = ? AND is_running", id);
  if (run) saveRun(backend, { ...run, outcome, ...(reason && { reason }) });
}

export function runningOnes({ store }: Backend): ScheduleRun[] {
  return store.records("SELECT record FROM schedule_runs WHERE is_running");
}
