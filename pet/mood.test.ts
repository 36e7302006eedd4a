import { expect, test } from "vitest";
import { type Mood, type MoodEvent, newMood, nextChangeOf, react } from "./mood.ts";

const SECOND = 1000;
const task = (isActive: boolean): MoodEvent => ({ kind: "task", isActive });
const idle: MoodEvent = { kind: "mode", mode: "idle" };
const attention: MoodEvent = { kind: "attention" };

/** Returns the activities of the pet with their starting times, up to `until`, for these events. */
function lifeOf(events: readonly (readonly [at: number, event: MoodEvent])[], until: number, isStill = false) {
  let mood: Mood = newMood(0, isStill);
  const story: string[] = [];
  const take = (event: MoodEvent, now: number) => {
    const before = mood;
    mood = react(mood, event, now);
    if (mood.activity !== before.activity || mood.since !== before.since) story.push(`${now} ${mood.activity}`);
  };
  const passTime = (end: number) => {
    for (let next = nextChangeOf(mood); next !== undefined && next <= end; next = nextChangeOf(mood)) {
      take({ kind: "time" }, next);
    }
  };
  for (const [at, event] of events) {
    passTime(at);
    take(event, at);
  }
  passTime(until);
  return story;
}

test.each<[string, [number, MoodEvent][], number, string[]]>([
  [
    "an introduction once, and then it stands",
    [[0, { kind: "mode", mode: "intro" }]],
    12 * SECOND,
    ["0 intro", "10917 settling", "11292 standing"],
  ],
  [
    "work that ends within a round is shown until the round is over",
    [
      [0, idle],
      [0, task(true)],
      [6000, task(false)],
    ],
    12 * SECOND,
    ["0 standing", "0 task-start", "5000 task-loop", "8250 task-end", "10042 standing"],
  ],
  [
    "work that ended before it had settled down to it gets one whole round",
    [
      [0, idle],
      [0, task(true)],
      [100, task(false)],
    ],
    9 * SECOND,
    ["0 standing", "0 task-start", "5000 task-loop", "8250 task-end"],
  ],
  [
    "more work keeps it at work, and work that comes while it clears up begins anew",
    [
      [0, idle],
      [0, task(true)],
      [6000, task(false)],
      [7000, task(true)],
      [12_000, task(false)],
      [15_000, task(true)],
    ],
    17 * SECOND,
    ["0 standing", "0 task-start", "5000 task-loop", "14750 task-end", "16542 task-start"],
  ],
  ["a walk after ten minutes", [[0, idle]], 611 * SECOND, ["0 standing", "600000 walking", "610000 standing"]],
])("%s", (_, events, until, story) => {
  expect(lifeOf(events, until)).toEqual(story);
});

test("the pet falls asleep an hour after the last interaction, and only wakes at the end of a breath", () => {
  const hour = 3600 * SECOND;
  const story = lifeOf(
    [
      [0, idle],
      [60 * SECOND, attention],
      [hour + 67 * SECOND, task(true)],
    ],
    hour + 80 * SECOND,
  );
  expect(story.slice(-5)).toEqual([
    `${hour + 60 * SECOND} sleep-start`,
    `${hour + 65_750} sleep-loop`,
    `${hour + 67_417} sleep-end`,
    `${hour + 71_000} task-start`,
    `${hour + 76_000} task-loop`,
  ]);
});

test("with reduced motion, the pet only stands or works", () => {
  const events: [number, MoodEvent][] = [
    [0, idle],
    [10, task(true)],
    [2000, task(false)],
  ];
  expect(lifeOf(events, 2 * 3600 * SECOND, true)).toEqual(["0 standing", "10 task-loop", "2000 standing"]);
});
