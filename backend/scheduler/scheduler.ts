/** Runs scheduled tasks when they are due, and decides about those whose time has passed unseen. */
import { randomUUID } from "node:crypto";
import { computeNextRun, followingRun } from "../../shared/conversation/index.ts";
import { clamp, minOf } from "../../shared/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import { allSchedules, latestRuns, recordOf, type StoredSchedule, saveRun, saveSchedule } from "../schedules/index.ts";
import { beginScheduledTurn } from "../turns/index.ts";
import { runUnattended } from "./running.ts";
import { closeLeftRuns, runUnderWay } from "./under-way.ts";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/**
 * The maximum time between two checks. Timers don't run while the computer sleeps, and aren't adjusted when the clock
 * is changed.
 */
const MAX_REST_MS = MINUTE_MS;
/** How long a computer takes after waking until its network is back. */
const WAKING_MS = 10_000;
const PUNCTUAL_MS = 2 * MINUTE_MS;
/** A missed run isn't made up for if the next one is this close. */
const SOON_MS = HOUR_MS;
/** A missed run of a task that runs only once is dropped after this time. */
const WORTHLESS_AFTER_MS = 24 * HOUR_MS;

const MISSED = "到执行时间时，程序没有运行或电脑处于休眠状态。";
const BUSY = "上一次执行还没有结束。";

export class Scheduler {
  #backend: Backend | undefined;
  #timer: NodeJS.Timeout | undefined;

  start(backend: Backend): void {
    closeLeftRuns(backend);
    this.#backend = backend;
    this.#look();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#backend = undefined;
  }

  /** Checks for tasks that are due. Called whenever a task's time has changed. */
  wake(): void {
    clearTimeout(this.#timer);
    if (!this.#backend) return;
    const next = minOf(
      allSchedules(this.#backend).flatMap(({ dueAt }) => dueAt ?? []),
      Infinity,
    );
    if (next === Infinity) return;
    this.#rest(clamp(next - Date.now(), 0, MAX_REST_MS));
  }

  #rest(ms: number): void {
    const end = Date.now() + ms;
    this.#timer = setTimeout(() => {
      const hasSlept = Date.now() - end > MINUTE_MS;
      if (hasSlept) this.#rest(WAKING_MS);
      else this.#look();
    }, ms);
  }

  #look(): void {
    if (!this.#backend) return;
    let hasFailed = false;
    for (const schedule of allSchedules(this.#backend)) {
      try {
        attend(this.#backend, schedule, Date.now());
      } catch (error) {
        hasFailed = true;
        logFailure(`the scheduled task ${schedule.id}`, error);
      }
    }
    this.wake();
    if (!hasFailed) return;
    // On a full disk, the task stays due and would fail again immediately, so there is a pause.
    clearTimeout(this.#timer);
    this.#rest(MAX_REST_MS);
  }
}

function attend(backend: Backend, schedule: StoredSchedule, now: number): void {
  const { id, trigger, dueAt } = schedule;
  if (dueAt === undefined) return;
  if (dueAt > now) {
    const sooner = computeNextRun(trigger, now) ?? dueAt;
    // If the clock was set back, the next run is due earlier. Right after a run, the times can also differ without
    // that.
    const hasJustRun = Math.abs(now - (latestRuns(backend, { taskId: id, limit: 1 })[0]?.startedAt ?? 0)) < MINUTE_MS;
    if (sooner < dueAt && !hasJustRun) saveSchedule(backend, { ...schedule, dueAt: sooner });
    return;
  }
  const isEffective = recordOf(backend, schedule).effectiveEnabled;
  const next = followingRun(trigger, now, dueAt);
  // The next time is saved first, so that no error can cause a second run.
  saveSchedule(backend, { ...schedule, dueAt: next });
  if (!isEffective) return;
  if (now - dueAt > PUNCTUAL_MS && !isWorthMakingUp(dueAt, next, now)) {
    skip(backend, id, dueAt, MISSED);
    return;
  }
  const last = runUnderWay(backend, id);
  if (!last) void runUnattended(backend, schedule);
  // If the prompt is still in the thread's queue after a stop, it begins now and counts for both times.
  else if (!beginScheduledTurn(backend, last.threadId ?? "", last.id)) skip(backend, id, dueAt, BUSY);
}

function isWorthMakingUp(dueAt: number, next: number | undefined, now: number): boolean {
  return next === undefined ? now - dueAt < WORTHLESS_AFTER_MS : next - now > SOON_MS;
}

/** Records that a run was skipped. All times that pass while another run waits for the person share one record. */
function skip(backend: Backend, taskId: string, startedAt: number, reason: string): void {
  const [last] = latestRuns(backend, { taskId, limit: 1 });
  const id = last?.outcome === "skipped" && last.reason === reason ? last.id : randomUUID();
  saveRun(backend, { id, taskId, startedAt, outcome: "skipped", reason });
}
