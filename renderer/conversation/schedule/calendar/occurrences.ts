/** Finds out which tasks the calendar shows on each day. */
import {
  type CronRecord,
  clockText,
  cronDateMatches,
  dateText,
  endOf,
  followingRun,
  listCronFieldValues,
  ownTimeZone,
  parseCron,
  type ScheduleOutcome,
  type ScheduleRun,
} from "../../../../shared/conversation/index.ts";
import { compact } from "../../../../shared/index.ts";
import { OUTCOME_TEXTS } from "../run-state.ts";
import type { ScheduleTask } from "../task-view.ts";
import { t } from "../texts.ts";
import { groupRunsByTaskDay, type OccurrenceState, type RunGroup, type RunGroups, runsOfDay } from "./runs-by-day.ts";

export interface ScheduleOccurrence {
  /** The id of this entry. The task itself, which can have entries on many days, is `sourceTaskId`. */
  readonly taskId: string;
  readonly sourceTaskId: string;
  readonly taskName: string;
  /** "single" for a task that runs once on this day, and "recurring" for one that runs several times. */
  readonly mode: "single" | "recurring";
  readonly timeLabel: string;
  readonly state: OccurrenceState;
  readonly lastExecutionText?: string;
  readonly nextExecutionText?: string;
  readonly nextExecutionTextHasIcon?: boolean;
  readonly latestRunAt?: number;
  readonly latestRunOutcome?: ScheduleOutcome;
  readonly runCount?: number;
}

export interface CalendarDay {
  readonly date: Date;
  readonly dayOfMonth: number;
  readonly occurrences: ScheduleOccurrence[];
}

const ALL_DAY = "00:00-23:59";
/** A run can start shortly after its time, or even before it if the clock was set back. */
const TOLERANCE_MS = 60_000;

const isSameDay = (a: number | Date, b: number | Date) => dateText(a) === dateText(b);

interface Slot {
  readonly hour: number;
  readonly minute: number;
}

/** The times of day at which a task runs. Empty if they can't be listed. */
function dailySlots({ minute, hour }: CronRecord): Slot[] {
  const minutes = listCronFieldValues(minute, 0, 59) ?? [];
  return (listCronFieldValues(hour, 0, 23) ?? []).flatMap((hour) => minutes.map((minute) => ({ hour, minute })));
}

const LISTED_SLOTS = 4;

function slotsLabel(slots: readonly Slot[]): string {
  if (slots.length === 0 || slots.length > LISTED_SLOTS) return ALL_DAY;
  return slots.map(({ hour, minute }) => clockText(new Date(2000, 0, 1, hour, minute))).join("、");
}

function stateWithoutRun({ status }: ScheduleTask, time: number, now: number): OccurrenceState {
  return time <= now ? "skipped" : status === "paused" ? "paused" : "pending";
}

/**
 * The entry for a single run. Returns undefined for a time today that has passed without any run, because the task may
 * be newer than that.
 */
function singleOccurrence(
  task: ScheduleTask,
  taskId: string,
  time: number,
  group: RunGroup | undefined,
  now: number,
): ScheduleOccurrence | undefined {
  const run = group && group.latestStartedAt >= time - TOLERANCE_MS ? group : undefined;
  if (!group && isSameDay(time, now) && time <= now) return undefined;
  return {
    taskId,
    sourceTaskId: task.taskId,
    taskName: task.taskName,
    mode: "single",
    timeLabel: clockText(time),
    state: run?.state ?? stateWithoutRun(task, time, now),
    ...(run && {
      lastExecutionText: t.lastState({
        time: clockText(run.latestStartedAt),
        state: OUTCOME_TEXTS[run.latestRun.outcome](),
      }),
      ...runData(run),
    }),
  };
}

function runData({ latestStartedAt, latestRun, runCount }: RunGroup) {
  return { latestRunAt: latestStartedAt, latestRunOutcome: latestRun.outcome, runCount };
}

/** Adds the entries of a task that runs once on each of its days. */
function addCronSlotOccurrences(
  task: ScheduleTask,
  record: CronRecord,
  days: readonly CalendarDay[],
  groups: RunGroups,
  now = Date.now(),
): void {
  const second = listCronFieldValues(record.second, 0, 59)?.[0] ?? 0;
  for (const { date, dayOfMonth, occurrences } of days) {
    if (!cronDateMatches(record, date)) continue;
    const group = runsOfDay(groups, task.taskId, date);
    for (const { hour, minute } of dailySlots(record)) {
      const time = new Date(date.getFullYear(), date.getMonth(), dayOfMonth, hour, minute, second).getTime();
      const id = `${task.taskId}-${dayOfMonth}-${hour}-${minute}`;
      const occurrence = singleOccurrence(task, id, time, group, now);
      if (occurrence) occurrences.push(occurrence);
    }
  }
}

function addOnceOccurrence(
  task: ScheduleTask,
  days: readonly CalendarDay[],
  groups: RunGroups,
  now = Date.now(),
): void {
  const { trigger, taskId } = task;
  if (trigger.type !== "once") return;
  const day = days.find(({ date }) => isSameDay(date, trigger.fireAt));
  const group = runsOfDay(groups, taskId, trigger.fireAt);
  const occurrence = day && singleOccurrence(task, taskId, trigger.fireAt, group, now);
  if (occurrence) day.occurrences.push(occurrence);
}

/** The time of the first future run on or after this day. */
function nextFrom({ trigger, nextFireAt, lastRunAt }: ScheduleTask, day: Date, now: number): number | undefined {
  const from = Math.max(now, new Date(day.getFullYear(), day.getMonth(), day.getDate()).getTime() - 1);
  if (nextFireAt !== null && nextFireAt > from) return nextFireAt;
  return followingRun(trigger, from, nextFireAt ?? lastRunAt);
}

/** The entry of a task that runs several times on a day. */
function buildRecurringOccurrence(
  task: ScheduleTask,
  slots: readonly Slot[],
  day: Date,
  now: number,
  group: RunGroup | undefined,
): ScheduleOccurrence {
  const isToday = isSameDay(day, now);
  const next = nextFrom(task, day, now);
  const nextText = next !== undefined && isSameDay(next, day) ? t.nextAt({ time: clockText(next) }) : undefined;
  const isPaused = task.status === "paused";
  const endOfDay = new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1).getTime();
  const state = isToday && isPaused ? "paused" : (group?.state ?? stateWithoutRun(task, endOfDay - 1, now));
  const label = t[state]();
  const texts = (): Pick<ScheduleOccurrence, "lastExecutionText" | "nextExecutionText"> => {
    if (!isToday)
      return compact({ lastExecutionText: label, nextExecutionText: state === "pending" ? nextText : undefined });
    if (group) {
      const lastExecutionText = t.lastRan({ time: clockText(group.latestStartedAt) });
      return { lastExecutionText, nextExecutionText: isPaused ? t.paused() : (nextText ?? label) };
    }
    return isPaused ? { lastExecutionText: t.paused() } : compact({ nextExecutionText: nextText });
  };
  const told = texts();
  return {
    taskId: `${task.taskId}-${dateText(day)}`,
    sourceTaskId: task.taskId,
    taskName: task.taskName,
    mode: "recurring",
    timeLabel: task.trigger.type === "interval" ? ALL_DAY : slotsLabel(slots),
    state,
    ...told,
    nextExecutionTextHasIcon: told.nextExecutionText === undefined || told.nextExecutionText === nextText,
    ...(group && runData(group)),
  };
}

function addTask(task: ScheduleTask, days: readonly CalendarDay[], groups: RunGroups, now: number): void {
  const { trigger, taskId } = task;
  if (trigger.type === "once") {
    addOnceOccurrence(task, days, groups, now);
    return;
  }
  const end = task.triggerState === "ended" ? now : (endOf(trigger) ?? Infinity);
  // Past days show only runs that have taken place.
  const open = days.filter(
    ({ date }) =>
      runsOfDay(groups, taskId, date) !== undefined || (dateText(date) >= dateText(now) && date.getTime() <= end),
  );
  const record = trigger.type === "cron" ? parseCron(trigger.expression) : undefined;
  const slots = record ? dailySlots(record) : [];
  const isOwnTime = trigger.type === "cron" && (trigger.timezone ?? ownTimeZone()) === ownTimeZone();
  if (record && slots.length === 1 && isOwnTime) {
    addCronSlotOccurrences(task, record, open, groups, now);
    return;
  }
  for (const { date, occurrences } of open) {
    const group = runsOfDay(groups, taskId, date);
    const next = nextFrom(task, date, now);
    if (group || (next !== undefined && isSameDay(next, date)))
      occurrences.push(buildRecurringOccurrence(task, slots, date, now, group));
  }
}

export function calendarDays(
  dates: readonly Date[],
  tasks: readonly ScheduleTask[],
  runs: readonly ScheduleRun[],
  now: number,
): CalendarDay[] {
  const days = dates.map((date): CalendarDay => ({ date, dayOfMonth: date.getDate(), occurrences: [] }));
  const groups = groupRunsByTaskDay(runs);
  for (const task of tasks) addTask(task, days, groups, now);
  for (const { occurrences } of days) occurrences.sort((a, b) => a.timeLabel.localeCompare(b.timeLabel));
  return days;
}
