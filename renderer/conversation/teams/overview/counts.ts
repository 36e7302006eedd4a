import type { PanoramaTask, TeamTaskStatus } from "../../../../shared/conversation/index.ts";

interface TaskCounts {
  readonly total: number;
  readonly completed: number;
  readonly running: number;
  readonly waiting: number;
  readonly failed: number;
}

const COUNTED_AS: Record<TeamTaskStatus, Exclude<keyof TaskCounts, "total"> | undefined> = {
  pending: "waiting",
  planning: "waiting",
  blocked: "waiting",
  in_progress: "running",
  in_review: "running",
  completed: "completed",
  failed: "failed",
  cancelled: undefined,
};

/** Counts the tasks by status. Cancelled ones are left out. */
export function countTasks(tasks: readonly Pick<PanoramaTask, "status">[]): TaskCounts {
  const counts = { total: 0, completed: 0, running: 0, waiting: 0, failed: 0 };
  for (const { status } of tasks) {
    const kind = COUNTED_AS[status];
    if (!kind) continue;
    counts.total++;
    counts[kind]++;
  }
  return counts;
}
