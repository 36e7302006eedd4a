/** Starts scheduled tasks. Each run is a normal message in the task's thread. */
import { randomUUID } from "node:crypto";
import type { ScheduleRun } from "../../shared/conversation/index.ts";
import { type Backend, logFailure, Refusal, refuse } from "../base/index.ts";
import { allModels } from "../models/index.ts";
import {
  deliveryThread,
  endRun,
  type StoredSchedule,
  saveRun,
  saveSchedule,
  scheduleById,
} from "../schedules/index.ts";
import { createThread } from "../threads/index.ts";
import { beginScheduledTurn, send } from "../turns/index.ts";
import { runUnderWay } from "./under-way.ts";

const BROKEN = "本地服务出错，未能开始执行。";

/** The prompt of a run. Without this note, an agent would schedule "every morning, …" once more each morning. */
function promptFor({ taskName, prompt }: StoredSchedule): string {
  return `${prompt}

[This is the scheduled task "${taskName}", running now as planned. Do the work itself, and schedule nothing for it. The person may be away, so ask only what you can't do without.]`;
}

/** Starts a run. Throws if it can't begin, which is also recorded, unless the last run hasn't ended yet. */
export async function runSchedule(backend: Backend, id: string): Promise<void> {
  const schedule = scheduleById(backend, id);
  const last = runUnderWay(backend, id);
  if (last) {
    // If the prompt is still in the thread's queue after a stop, it begins now.
    if (!beginScheduledTurn(backend, last.threadId ?? "", last.id)) refuse("SCHEDULE_RUNNING");
    return;
  }
  const run: ScheduleRun = { id: randomUUID(), taskId: id, startedAt: Date.now(), outcome: "running" };
  saveRun(backend, run);
  try {
    if (allModels(backend).length === 0) refuse("NO_MODEL");
    const thread = deliveryThread(backend, schedule);
    const threadId = thread?.id ?? createThread(backend, { title: schedule.taskName }).id;
    if (!thread) saveSchedule(backend, { ...schedule, threadId, ownsThread: true });
    saveRun(backend, { ...run, threadId });
    await send(backend, threadId, {
      content: schedule.prompt,
      agentContent: promptFor(schedule),
      idempotencyKey: run.id,
      scheduledTask: schedule.taskName,
    });
  } catch (error) {
    endRun(backend, run.id, "failed", failureText(error));
    throw error;
  }
}

/** Runs a task on schedule. Nobody is watching, so a failure is recorded. */
export async function runUnattended(backend: Backend, { id, taskName }: StoredSchedule): Promise<void> {
  try {
    await runSchedule(backend, id);
  } catch (error) {
    if (!(error instanceof Refusal)) logFailure(`the scheduled task ${id}`, error);
    backend.pages.emit("schedule_failed", { taskName, reason: failureText(error) });
  }
}

function failureText(error: unknown): string {
  return error instanceof Refusal ? error.message : BROKEN;
}
