/** Turns a slide's animations into steps, and tells the state of every element at any moment of them. */
import type { AnimationInput, AnimationItem } from "../../../../pptx-runtime/contract/index.ts";
import { type AnimationState, EFFECTS, REST } from "./effects.ts";

type TimedAnimation = AnimationInput & Pick<AnimationItem, "media">;

export interface AnimationStep {
  /** Whether the step plays without a click. */
  readonly auto: boolean;
  readonly items: { readonly item: TimedAnimation; readonly startMs: number; readonly endMs: number }[];
  totalMs: number;
}

export type AnimationStates = ReadonlyMap<string, AnimationState>;

export function targetKey(sourceId: string, paragraph?: number): string {
  return paragraph === undefined ? sourceId : `${sourceId}\n${paragraph}`;
}

export function buildAnimationSteps(items: readonly TimedAnimation[]): AnimationStep[] {
  const steps: AnimationStep[] = [];
  for (const item of items) {
    let step = steps.at(-1);
    if (!step || item.trigger === "onClick") {
      step = { auto: item.trigger !== "onClick", items: [], totalMs: 0 };
      steps.push(step);
    }
    const base = step.items.at(-1)?.[item.trigger === "afterPrev" ? "endMs" : "startMs"] ?? 0;
    const startMs = base + Math.max(0, item.delayMs);
    const endMs = startMs + Math.max(1, item.durationMs);
    step.items.push({ item, startMs, endMs });
    // The show goes on while a clip plays.
    step.totalMs = Math.max(step.totalMs, item.media ? startMs + 1 : endMs);
  }
  return steps;
}

/** The state of every animated element when `current` steps are over. With a time, the next has run for so long. */
export function computeAnimationStates(
  steps: readonly AnimationStep[],
  current: number,
  timeMs: number | undefined,
  height: number,
  width = (height * 16) / 9,
): AnimationStates {
  const states = new Map<string, AnimationState>();
  for (const [index, step] of steps.entries()) {
    const now = index < current ? Number.POSITIVE_INFINITY : index === current ? (timeMs ?? 0) : 0;
    for (const { item, startMs, endMs } of step.items) {
      if (item.media) continue;
      const key = targetKey(item.sourceId, item.paragraph);
      const { kind, at } = EFFECTS[item.effect];
      let state = states.get(key) ?? { ...REST, hidden: kind === "entrance" };
      if (now > startMs) {
        const progress = Math.min(1, (now - startMs) / (endMs - startMs));
        const isOver = progress === 1;
        const hidden = kind !== "entrance" && (state.hidden || (kind === "exit" && isOver));
        state = { ...(kind === "entrance" || isOver ? REST : state), hidden, ...at(progress, { width, height, item }) };
      }
      states.set(key, state);
    }
  }
  return states;
}
