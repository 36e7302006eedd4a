/** Finds the runs that are waiting or being answered, and closes those that no longer are. */
import type { ScheduleRun } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { endRun, runningOnes } from "../schedules/index.ts";
import { waitingMessages, withdrawWaiting } from "../turns/index.ts";

const NEVER_BEGAN = "轮到它之前，程序退出了。";

/**
 * Closes runs whose prompt the person has removed from the queue, or deleted with its thread. They would never end by
 * themselves.
 */
export function closeWithdrawnRuns(backend: Backend): void {
  for (const run of runningOnes(backend)) if (!isUnderWay(backend, run)) endRun(backend, run.id, "stopped");
}

/** The run of a task whose prompt is waiting or being answered. */
export function runUnderWay(backend: Backend, taskId: string): ScheduleRun | undefined {
  closeWithdrawnRuns(backend);
  return runningOnes(backend).find((run) => run.taskId === taskId);
}

function isUnderWay(backend: Backend, run: ScheduleRun): boolean {
  const turn = backend.turns.get(run.threadId ?? "");
  return turn?.request.idempotencyKey === run.id || queuedAs(backend, run) !== undefined;
}

/** Closes the runs that the last backend left unfinished. Called at start. */
export function closeLeftRuns(backend: Backend): void {
  for (const run of runningOnes(backend)) {
    const queued = queuedAs(backend, run);
    // The queue is waiting for the person, which must not delay the task's next run.
    if (queued) withdrawWaiting(backend, run.threadId ?? "", queued.id);
    if (queued) endRun(backend, run.id, "skipped", NEVER_BEGAN);
    else endRun(backend, run.id, "interrupted");
  }
}

function queuedAs(backend: Backend, { id, threadId = "" }: ScheduleRun) {
  return waitingMessages(backend, threadId).find(({ idempotencyKey }) => idempotencyKey === id);
}
