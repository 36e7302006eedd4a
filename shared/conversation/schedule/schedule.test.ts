import { expect, test } from "vitest";
import { cronFieldMatches, expandCronField, normaliseWeekday, WEEKDAY_NAMES } from "./cron-fields.ts";
import { findNextCronTime, parseCron } from "./cron-time.ts";
import { dateTimeText, timeOfText } from "./date-text.ts";
import { describeCronExpression } from "./describe-cron.ts";
import { frequencyToTrigger, parseCronWeekdays, triggerToFrequency, withListedWeekdays } from "./frequency.ts";
import { computeNextRun, nextIntervalOccurrence } from "./next-run.ts";
import type { ScheduleTrigger } from "./trigger.ts";

const cron = (expression: string, more = {}): ScheduleTrigger => ({ type: "cron", expression, ...more });

/** The next three runs after a certain Saturday morning. */
function runs(expression: string): string[] {
  const times: string[] = [];
  for (let time = timeOfText("2026-02-28 10:00"); times.length < 3; ) {
    time = computeNextRun(cron(expression), time) ?? Number.POSITIVE_INFINITY;
    if (!Number.isFinite(time)) break;
    times.push(dateTimeText(time).slice(5));
  }
  return times;
}

test.each([
  ["0 9 * * 1-5", ["03-02 09:00", "03-03 09:00", "03-04 09:00"]],
  ["0 0 9 * * MON-fri", ["03-02 09:00", "03-03 09:00", "03-04 09:00"]],
  ["*/15 * * * *", ["02-28 10:15", "02-28 10:30", "02-28 10:45"]],
  ["5/20 9,10 * * *", ["02-28 10:05", "02-28 10:25", "02-28 10:45"]],
  ["0 0 1 * 1", ["03-01 00:00", "03-02 00:00", "03-09 00:00"]],
  ["0 8 * * 7", ["03-01 08:00", "03-08 08:00", "03-15 08:00"]],
  ["0 8 * * 5-7", ["03-01 08:00", "03-06 08:00", "03-07 08:00"]],
  ["0 8 * * 3#1", ["03-04 08:00", "04-01 08:00", "05-06 08:00"]],
  ["0 9 31 * *", ["03-31 09:00", "05-31 09:00", "07-31 09:00"]],
  ["0 0 29 2 *", []],
  ["0 50-10 * * *", []],
  ["*/0 9 * * *", []],
  ["9 * * *", []],
])("%s runs at the right times", (expression, expected) => {
  expect(runs(expression)).toEqual(expected);
});

test("the values of fields begin at their minimum, and Sunday has two numbers", () => {
  expect(expandCronField("5/20", 0, 59)).toEqual([5, 25, 45]);
  expect(expandCronField("50-70,3,x,3", 0, 59)).toEqual([3, 50, 51, 52, 53, 54, 55, 56, 57, 58, 59]);
  const days = (field: string) =>
    [0, 1, 2, 3, 4, 5, 6].filter((day) => cronFieldMatches(field, day, 0, 6, WEEKDAY_NAMES, normaliseWeekday));
  expect(["1-7/2", "7", "7-2", "sat", "6-2"].map(days)).toEqual([[0, 1, 3, 5], [0], [0, 1, 2], [6], []]);
});

test("a trigger is read in its own time zone, across a change of its clocks", () => {
  const record = parseCron("30 2 * * *")!;
  const next = (after: string) => {
    const time = findNextCronTime(record, Date.parse(after), undefined, "America/New_York");
    return time && new Date(time).toISOString();
  };
  expect(next("2026-03-07T00:00:00Z")).toBe("2026-03-07T07:30:00.000Z");
  // In this night, clocks are put forward from 2 to 3.
  expect(next("2026-03-07T07:30:00Z")).toBe("2026-03-08T07:30:00.000Z");
  expect(next("2026-03-08T07:30:00Z")).toBe("2026-03-09T06:30:00.000Z");
});

test("the next run isn't after the end, and the backend's time has priority as long as it is in the future", () => {
  const now = timeOfText("2026-01-05 10:00") + 500;
  expect(computeNextRun(cron("* * * * * *"), now)).toBe(now + 500);
  expect(computeNextRun(cron("0 11 * * *", { endAt: now + 1000 }), now)).toBeUndefined();
  expect(computeNextRun({ type: "once", fireAt: now }, now)).toBeUndefined();
  expect(computeNextRun({ type: "interval", ms: 60_000 }, now, now + 7)).toBe(now + 7);
  expect(computeNextRun({ type: "interval", ms: 60_000 }, now, now - 7)).toBe(now + 60_000);
});

test("an interval stays regular", () => {
  const trigger: ScheduleTrigger = { type: "interval", ms: 100 };
  expect(nextIntervalOccurrence({ trigger, lastRunAt: 1000 }, 1250)).toBe(1300);
  expect(nextIntervalOccurrence({ trigger, lastRunAt: 1000 }, 1250, 1010)).toBe(1310);
  expect(nextIntervalOccurrence({ trigger, lastRunAt: 1000 }, 1200)).toBe(1300);
  expect(nextIntervalOccurrence({ trigger }, 1250)).toBe(1350);
});

test.each([
  ["0 9 * * *", "每天 09:00"],
  ["0 9,14 * * 1-5", "每周一至五 09:00、14:00"],
  ["30 8 * * 1,2,3,4,5", "每周一至五 08:30"],
  ["30 8 * * 1,3,7", "每周一、三、日 08:30"],
  ["30 8 1 * *", "每月1日 08:30"],
  ["0 0 1 1 *", "每年1月1日 00:00"],
  ["0 9 1 * 1", "每月1日或每周一 09:00"],
  ["0 9 * * MON#1", "每月第一个周一 09:00"],
  ["0 9 1 * MON#1", "0 9 1 * MON#1"],
  ["0 10 */2 * *", "每隔 2 天 10:00"],
  ["*/15 * * * *", "每隔 15 分钟"],
  ["0 9-18 * * 1-5", "每周一至五 9点至18点 每小时整点"],
  ["30 */2 * * *", "每隔 2 小时 第30分钟"],
  ["0 */2 * * *", "每隔 2 小时"],
  ["* * * * * *", "每秒"],
  ["0 9 * * 6-1", "0 9 * * 6-1"],
  ["every day", "every day"],
])("%s is described as %s", (expression, text) => {
  expect(describeCronExpression(expression)).toBe(text);
});

test("the form shows the triggers that it supports, and writes them unchanged", () => {
  const zone = "Asia/Shanghai";
  const endAt = timeOfText("2026-06-30 18:00");
  for (const trigger of [
    cron("30 8 * * *", { timezone: zone }),
    cron("5 18 * * 1,3,0", { timezone: zone, endAt }),
    { type: "interval", ms: 90 * 60_000, endAt },
    { type: "interval", ms: 2 * 86_400_000 },
    { type: "once", fireAt: endAt },
  ] satisfies ScheduleTrigger[]) {
    const frequency = triggerToFrequency(trigger, zone);
    expect(frequency && frequencyToTrigger({ frequency }, zone)).toEqual(trigger);
  }
  expect(triggerToFrequency(cron("30 8 * * 0,1,2,3,4,5,6"), zone)).toEqual({ type: "daily", time: "08:30:00" });
  expect(frequencyToTrigger({ frequency: { type: "daily", time: "08:30:00" } }, null)).toEqual(cron("30 8 * * *"));
  for (const trigger of [
    ...["30 8 * * 1-5", "30 8 1 * *", "15 30 8 * * *", "*/5 8 * * *", "30 8 * * MON"].map((text) => cron(text)),
    cron("30 8 * * *", { timezone: "Europe/Berlin" }),
    { type: "interval", ms: 90_500 },
  ] satisfies ScheduleTrigger[])
    expect(triggerToFrequency(trigger, zone)).toBeUndefined();
  expect(["0 9 * * MON-FRI", "0 0 9 * * 5-7", "0 9 * * 1#2", "0 9 1 * *"].map(withListedWeekdays)).toEqual([
    "0 9 * * 1,2,3,4,5",
    "0 0 9 * * 5,6,0",
    "0 9 * * 1#2",
    "0 9 1 * *",
  ]);
  expect([parseCronWeekdays("0,7"), parseCronWeekdays("5, 1,"), parseCronWeekdays("MON")]).toEqual([
    ["7"],
    ["1", "5"],
    undefined,
  ]);
});
