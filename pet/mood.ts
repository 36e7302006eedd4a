/**
 * The activities of the pet, and the times at which they change. The time is a parameter, so that tests can simulate a
 * whole day.
 */
export type Activity =
  | "loading"
  | "intro"
  | "settling"
  | "standing"
  | "walking"
  | "sleep-start"
  | "sleep-loop"
  | "sleep-end"
  | "task-start"
  | "task-loop"
  | "task-end";

export interface Mood {
  readonly activity: Activity;
  /** When that began. */
  readonly since: number;
  /** The last time that somebody took notice of the pet, or that it had work. */
  readonly attendedAt: number;
  /** When a loop is left: always at the end of a round. */
  readonly leavesAt?: number;
  readonly taskActive: boolean;
  readonly dragging: boolean;
  /** The person prefers stillness: the pet stands or works, and does nothing else. */
  readonly isStill: boolean;
}

export type MoodEvent =
  | { readonly kind: "mode"; readonly mode: "intro" | "idle" }
  | { readonly kind: "task"; readonly isActive: boolean }
  | { readonly kind: "drag"; readonly isActive: boolean }
  | { readonly kind: "attention" }
  | { readonly kind: "time" };

const WALK_AFTER_MS = 600_000;
const SLEEP_AFTER_MS = 3_600_000;

/** How long each lasts, or one round of a loop. */
const LENGTHS = {
  intro: 10_917,
  settling: 375,
  walking: 10_000,
  "sleep-start": 5750,
  "sleep-loop": 1667,
  "sleep-end": 3583,
  "task-start": 5000,
  "task-loop": 3250,
  "task-end": 1792,
} as const;

export function newMood(now: number, isStill: boolean): Mood {
  return { activity: "loading", since: now, attendedAt: now, taskActive: false, dragging: false, isStill };
}

function begin({ leavesAt: _, ...mood }: Mood, activity: Activity, now: number): Mood {
  return { ...mood, activity, since: now };
}

/** The activity of the pet when it has nothing to do. */
function rest(mood: Mood, now: number): Mood {
  if (!mood.taskActive) return begin(mood, "standing", now);
  return begin({ ...mood, attendedAt: now }, mood.isStill ? "task-loop" : "task-start", now);
}

function isAsleep({ activity }: Mood): boolean {
  return activity === "sleep-start" || activity === "sleep-loop" || activity === "sleep-end";
}

/** Ends a loop after the current repetition. A loop that has just begun is played once. */
function leaveLoop(mood: Mood, now: number): Mood {
  const { activity, since } = mood;
  if (activity !== "task-loop" && activity !== "sleep-loop") return mood;
  const round = LENGTHS[activity];
  return { ...mood, leavesAt: since + Math.max(1, Math.ceil((now - since) / round)) * round };
}

/** The time of the next change without an event. Undefined if there is none. */
export function nextChangeOf(mood: Mood): number | undefined {
  const { activity, since, attendedAt, leavesAt, dragging, isStill } = mood;
  if (activity === "loading") return undefined;
  if (activity === "sleep-loop" || activity === "task-loop") return leavesAt;
  if (activity !== "standing") return since + LENGTHS[activity];
  return dragging || isStill ? undefined : Math.min(since + WALK_AFTER_MS, attendedAt + SLEEP_AFTER_MS);
}

function goOn(mood: Mood, now: number): Mood {
  switch (mood.activity) {
    case "intro":
      return begin(mood, "settling", now);
    case "standing":
      return begin(mood, now >= mood.attendedAt + SLEEP_AFTER_MS ? "sleep-start" : "walking", now);
    case "sleep-start": {
      const asleep = begin(mood, "sleep-loop", now);
      // Somebody has woken it while it was falling asleep.
      return mood.attendedAt > mood.since ? leaveLoop(asleep, now) : asleep;
    }
    case "sleep-loop":
      return begin(mood, "sleep-end", now);
    case "sleep-end":
      return rest({ ...mood, attendedAt: now }, now);
    case "task-start": {
      const working = begin(mood, "task-loop", now);
      return mood.taskActive ? working : leaveLoop(working, now);
    }
    case "task-loop":
      return begin(mood, "task-end", now);
    default:
      return rest(mood, now);
  }
}

function withTask(before: Mood, isActive: boolean, now: number): Mood {
  if (before.taskActive === isActive) return before;
  const mood = { ...before, taskActive: isActive };
  if (mood.activity === "loading" || mood.activity === "intro") return mood;
  const attended = { ...mood, attendedAt: now };
  if (isAsleep(mood)) return leaveLoop(attended, now);
  if (mood.isStill) return rest(attended, now);
  if (mood.activity === "task-loop") {
    const { leavesAt: _, ...staying } = attended;
    return isActive ? staying : leaveLoop(attended, now);
  }
  // Started animations are played to the end, before the next one for the task begins.
  if (mood.activity === "task-start" || mood.activity === "task-end") return attended;
  return rest(attended, now);
}

export function react(mood: Mood, event: MoodEvent, now: number): Mood {
  switch (event.kind) {
    case "mode":
      if (event.mode === "intro" && !mood.isStill) return begin(mood, "intro", now);
      // The introduction ends by itself, and its end causes this event.
      if (mood.activity !== "loading" && mood.activity !== "intro") return mood;
      return mood.activity === "intro" ? begin(mood, "settling", now) : rest({ ...mood, attendedAt: now }, now);
    case "task":
      return withTask(mood, event.isActive, now);
    case "drag": {
      const held = { ...mood, dragging: event.isActive, attendedAt: now };
      if (isAsleep(mood)) return event.isActive ? leaveLoop(held, now) : held;
      return ["standing", "walking", "settling"].includes(mood.activity) ? begin(held, "standing", now) : held;
    }
    case "attention": {
      const attended = { ...mood, attendedAt: now };
      return isAsleep(mood) ? leaveLoop(attended, now) : attended;
    }
    case "time": {
      const change = nextChangeOf(mood);
      return change !== undefined && now >= change ? goOn(mood, now) : mood;
    }
  }
}
