import { useCallback, useEffect, useReducer } from "react";
import { type Mood, type MoodEvent, newMood, nextChangeOf, react } from "./mood.ts";

const prefersStillness = () => matchMedia("(prefers-reduced-motion: reduce)").matches;

/** By the clock that timers go by too: when the computer's own is put back, a change would come too early, and be lost. */
const now = () => performance.now();

/** The pet's present mood, which goes on by itself, and a way to tell it what happens. */
export function useMood(): readonly [Mood, (event: MoodEvent) => void] {
  const [mood, dispatch] = useReducer(
    (before: Mood, { event, at }: { event: MoodEvent; at: number }) => react(before, event, at),
    undefined,
    () => newMood(now(), prefersStillness()),
  );
  const tell = useCallback((event: MoodEvent) => dispatch({ event, at: now() }), []);
  useEffect(() => {
    const change = nextChangeOf(mood);
    if (change === undefined) return;
    const timer = setTimeout(() => tell({ kind: "time" }), Math.max(0, change - now()) + 1);
    return () => clearTimeout(timer);
  }, [mood, tell]);
  return [mood, tell];
}
