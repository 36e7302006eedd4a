/** The person's scheduled tasks, kept up to date while their page is open. */
import { useEffect, useState } from "react";
import type { RouteInput, ScheduleRun, Thread } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../socket/index.ts";
import { cleanTitle, type ScheduleTask, toScheduleTaskView } from "./task-view.ts";

interface Schedules {
  readonly tasks: readonly ScheduleTask[];
}

const catalogue = createCatalogue<Schedules>(
  async () => ({ tasks: (await callBackend("schedules")).tasks.map(toScheduleTaskView) }),
  { tasks: [] },
);

export const useSchedules = catalogue.useCatalogue;
export const refreshSchedules = catalogue.refresh;

/** Reads the tasks again when a thread has changed: they show its title, and stop when it is moved to the trash. */
function onThreadUpdated({ thread }: { readonly thread: Thread }): void {
  const isGone = thread.deletedAt !== undefined;
  const concerns = useSchedules.getState().tasks.some((task) => {
    const knewItGone = task.triggerState === "thread-deleted";
    return (
      task.deliveryThreadId === thread.id && (task.sessionName !== cleanTitle(thread.title) || isGone !== knewItGone)
    );
  });
  if (concerns) runUnobserved(refreshSchedules);
}

export function followSchedules(): () => void {
  const refresh = () => runUnobserved(refreshSchedules);
  refresh();
  return stopAll([
    registerReconnectCallback(refresh),
    onSocketEvent("schedules_changed", refresh),
    onSocketEvent("thread_updated", onThreadUpdated),
    onSocketEvent("thread_purged", refresh),
  ]);
}

/** Loads runs, and loads them again whenever a task or run has changed. */
export function useScheduleRuns(query: NonNullable<RouteInput<"scheduleRuns">["query"]>) {
  const tasks = useSchedules((state) => state.tasks);
  const [runs, setRuns] = useState<readonly ScheduleRun[]>();
  const [hasFailed, setFailed] = useState(false);
  const { taskId, since, limit } = query;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list is new with each change
  useEffect(() => {
    const request = new AbortController();
    callBackend("scheduleRuns", { query: { taskId, since, limit } }, { signal: request.signal }).then(
      (answer) => {
        if (request.signal.aborted) return;
        setRuns(answer.runs);
        setFailed(false);
      },
      () => request.signal.aborted || setFailed(true),
    );
    return () => request.abort();
  }, [tasks, taskId, since, limit]);
  return { runs, hasFailed };
}
