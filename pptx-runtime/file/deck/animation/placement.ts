/** Converts triggers and delays to click groups and start offsets within them. */
import type { AnimationTrigger, SlideAnimation } from "./animation.ts";

/** When an effect plays, in milliseconds from the start of its click group. */
export interface Interval {
  readonly start: number;
  readonly end: number;
}

export interface PlacedAnimation {
  readonly animation: SlideAnimation;
  readonly startMs: number;
  /** The animation's number among those of its shape, which connects it to an entry of the build list. */
  readonly grpId: number;
  /** The existing `p:cTn` of this effect, which is written instead of a new one. */
  readonly keptNode?: string;
}

export interface ClickGroup {
  /** Whether the group starts with the slide instead of a click, which is only possible for the first one. */
  readonly auto: boolean;
  readonly items: PlacedAnimation[];
}

export const GROUP_START: Interval = { start: 0, end: 0 };

/** The moment from which an effect's delay counts. */
export function triggerPoint(trigger: AnimationTrigger, previous: Interval): number {
  return { onClick: 0, withPrev: previous.start, afterPrev: previous.end }[trigger];
}

/** The duration in whole milliseconds, which is at least 1. */
export function playingTime(durationMs: number): number {
  return Math.max(1, Math.round(durationMs));
}

export function placeAnimations(animations: readonly SlideAnimation[]): PlacedAnimation[] {
  const counts = new Map<number, number>();
  let previous = GROUP_START;
  return animations.map((animation) => {
    const start = triggerPoint(animation.trigger, previous) + Math.max(0, Math.round(animation.delayMs));
    previous = { start, end: start + playingTime(animation.durationMs) };
    const grpId = counts.get(animation.spid) ?? 0;
    counts.set(animation.spid, grpId + 1);
    return { animation, startMs: start, grpId };
  });
}

export function clickGroups(placed: readonly PlacedAnimation[]): ClickGroup[] {
  const groups: ClickGroup[] = [];
  for (const item of placed) {
    const onClick = item.animation.trigger === "onClick";
    if (onClick || groups.length === 0) groups.push({ auto: !onClick, items: [] });
    groups.at(-1)?.items.push(item);
  }
  return groups;
}
