import { expect, test, vi } from "vitest";
import {
  type ScheduleOutcome,
  type ScheduleTaskRecord,
  type ScheduleTrigger,
  timeOfText,
} from "../../../shared/conversation/index.ts";
import { compact } from "../../../shared/index.ts";
import { calendarDays } from "./calendar/occurrences.ts";
import { placeDropdown } from "./form/floating-panel.tsx";
import { buildMonthGrid } from "./month-grid.ts";
import { getTaskEditability, settingsOf, sortedByNextRun, toScheduleTaskView } from "./task-view.ts";

/** This is a Wednesday. */
const NOW = timeOfText("2026-04-15 10:00");

const cron = (expression: string, timezone?: string): ScheduleTrigger =>
  compact({ type: "cron", expression, timezone });

function taskOf(trigger: ScheduleTrigger, change: Partial<ScheduleTaskRecord> = {}) {
  return toScheduleTaskView({
    id: "a",
    source: "dynamic",
    display: { label: " 周报 ", description: "写周报" },
    trigger,
    enabled: true,
    effectiveEnabled: true,
    ...change,
  });
}

test("a task without texts, a thread or a switch gets defaults", () => {
  const bare = taskOf({ type: "interval", ms: 5_400_000, endAt: NOW }, { display: {}, triggerState: "thread-deleted" });
  expect(bare).toMatchObject({
    taskName: "a",
    prompt: "暂无描述",
    frequency: "每隔 90 分钟",
    effectiveTime: "至 2026-04-15 10:00",
    status: "paused",
    sessionName: "-",
  });
  expect(taskOf(cron("0 9 * * 1-5"), { deliveryThreadId: "t1" })).toMatchObject({
    sessionName: "t1",
    frequency: "每周一至五 09:00",
  });
});

test("a task that creates its own thread doesn't use the thread of its last run after a change", () => {
  const moved = taskOf(cron("0 9 * * *"), {
    lastRun: { id: "r1", subject_key: "thread:t1", started_at: NOW, outcome: "completed" },
  });
  expect(moved.lastResult).toEqual({ runId: "r1", threadId: "t1" });
  expect(getTaskEditability(moved).draft?.sessionId).toBeNull();
});

test("the form opens with the fields that it supports, and refuses tasks with others", () => {
  const task = taskOf(cron("30 8 * * 1,3", "Asia/Tokyo"), { deliveryThreadId: "t1" });
  const { draft } = getTaskEditability(task, "Asia/Tokyo");
  expect(draft && settingsOf(draft)).toMatchObject({
    taskName: "周报",
    sessionId: "t1",
    trigger: { expression: "30 8 * * 1,3" },
  });
  for (const other of [getTaskEditability(task, "Asia/Shanghai"), getTaskEditability(taskOf(cron("0 9 * * 1-5")))])
    expect(other).toMatchObject({ editable: false, draft: null, reason: expect.stringContaining("对话") });
});

test("tasks are sorted by their next run, and ended ones come last", () => {
  const tasks = [
    taskOf(cron("0 9 * * *"), { id: "over", triggerState: "ended" }),
    taskOf(cron("0 9 * * *"), { id: "off", effectiveEnabled: false }),
    taskOf(cron("0 9 * * *"), { id: "tomorrow" }),
    taskOf(cron("0 9 * * *"), { id: "soon", nextFireAt: NOW + 1 }),
  ];
  expect(sortedByNextRun(tasks, NOW).map(({ taskId }) => taskId)).toEqual(["soon", "tomorrow", "off", "over"]);
});

test("the calendar shows past runs and planned ones", () => {
  const dates = [13, 14, 15, 16].map((day) => new Date(2026, 3, day, 12));
  const shown = (task: ReturnType<typeof taskOf>, runs: readonly [time: string, outcome: ScheduleOutcome][] = []) =>
    calendarDays(
      dates,
      [task],
      runs.map(([time, outcome], at) => ({
        id: String(at),
        taskId: task.taskId,
        startedAt: timeOfText(`2026-04-${time}`),
        outcome,
      })),
      NOW,
    ).map(({ occurrences: [one] }) => one && [one.timeLabel, one.state, one.lastExecutionText, one.nextExecutionText]);

  // The task was created after nine, or it would have run today.
  expect(shown(taskOf(cron("0 9 * * *")))).toEqual([
    undefined,
    undefined,
    undefined,
    ["09:00", "pending", undefined, undefined],
  ]);
  expect(
    shown(taskOf(cron("0 9 * * *")), [
      ["14 09:00", "failed"],
      ["15 09:01", "completed"],
      ["15 08:00", "failed"],
    ]),
  ).toEqual([
    undefined,
    ["09:00", "failed", "上次 09:00 已失败", undefined],
    ["09:00", "completed", "上次 09:01 已完成", undefined],
    ["09:00", "pending", undefined, undefined],
  ]);
  // The run was started by hand, before the task's time.
  expect(shown(taskOf(cron("0 18 * * *")), [["15 08:00", "completed"]])[2]).toEqual([
    "18:00",
    "pending",
    undefined,
    undefined,
  ]);
  const often = taskOf({ type: "interval", ms: 7_200_000 }, { nextFireAt: NOW + 3_600_000 });
  expect(shown(often, [["15 09:00", "completed"]])).toEqual([
    undefined,
    undefined,
    ["00:00-23:59", "completed", "上次 09:00 执行", "下次 11:00 执行"],
    ["00:00-23:59", "pending", "待执行", "下次 01:00 执行"],
  ]);
  expect(shown(taskOf(cron("0 9,14 * * *"), { enabled: false, effectiveEnabled: false }))[2]).toEqual([
    "09:00、14:00",
    "paused",
    "已暂停",
    undefined,
  ]);
  const once = taskOf({ type: "once", fireAt: timeOfText("2026-04-16 07:30") });
  expect(shown(once)).toEqual([undefined, undefined, undefined, ["07:30", "pending", undefined, undefined]]);
});

test("a month is shown as six weeks that begin on Sunday, and past days can't be chosen", () => {
  vi.useFakeTimers({ toFake: ["Date"], now: NOW });
  const cells = buildMonthGrid(new Date(2026, 4, 31), "2026-05-01");
  vi.useRealTimers();
  expect(cells).toHaveLength(42);
  expect([cells[0], cells[5], cells[41]].map((cell) => [cell?.value, cell?.currentMonth, cell?.selected])).toEqual([
    ["2026-04-26", false, false],
    ["2026-05-01", true, true],
    ["2026-06-06", false, false],
  ]);
  vi.useFakeTimers({ toFake: ["Date"], now: timeOfText("2026-05-03 23:59") });
  expect(buildMonthGrid(new Date(2026, 4, 1), undefined).filter(({ disabled }) => disabled)).toHaveLength(7);
  vi.useRealTimers();
});

test("a list opens above its field only if there is more room, and has a minimum height", () => {
  const heights = { minimumPanelHeight: 200, reservedHeight: 50, minScrollableHeight: 170 };
  const place = (top: number) => placeDropdown({ top, bottom: top + 32 }, 600, heights);
  expect(place(100)).toEqual({ placement: "bottom", panelMaxHeight: 444, scrollableMaxHeight: 394 });
  expect(place(400)).toEqual({ placement: "top", panelMaxHeight: 376, scrollableMaxHeight: 326 });
  expect(placeDropdown({ top: 100, bottom: 132 }, 300, heights)).toEqual({
    placement: "bottom",
    panelMaxHeight: 200,
    scrollableMaxHeight: 170,
  });
});
