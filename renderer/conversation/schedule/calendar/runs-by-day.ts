import { dateText, type ScheduleOutcome, type ScheduleRun } from "../../../../shared/conversation/index.ts";

export type OccurrenceState = "completed" | "failed" | "skipped" | "paused" | "pending";

/** The runs of one task on one day. */
export interface RunGroup {
  readonly latestRun: ScheduleRun;
  readonly latestStartedAt: number;
  readonly runCount: number;
  readonly state: OccurrenceState;
}

export type RunGroups = ReadonlyMap<string, RunGroup>;

const STATES: Readonly<Record<ScheduleOutcome, OccurrenceState>> = {
  running: "pending",
  completed: "completed",
  failed: "failed",
  interrupted: "failed",
  stopped: "skipped",
  skipped: "skipped",
};

const keyOf = (taskId: string, day: number | Date) => `${taskId} ${dateText(day)}`;

export function groupRunsByTaskDay(runs: readonly ScheduleRun[]): RunGroups {
  const groups = new Map<string, RunGroup>();
  for (const run of runs) {
    if (!Number.isFinite(run.startedAt)) continue;
    const key = keyOf(run.taskId, run.startedAt);
    const before = groups.get(key);
    const runCount = (before?.runCount ?? 0) + 1;
    const isLatest = !before || run.startedAt > before.latestStartedAt;
    groups.set(
      key,
      isLatest
        ? { latestRun: run, latestStartedAt: run.startedAt, runCount, state: STATES[run.outcome] }
        : { ...before, runCount },
    );
  }
  return groups;
}

export function runsOfDay(groups: RunGroups, taskId: string, day: number | Date): RunGroup | undefined {
  return groups.get(keyOf(taskId, day));
}
