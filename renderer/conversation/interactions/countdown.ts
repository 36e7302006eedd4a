import { useEffect, useState } from "react";
import type { PendingQuestions } from "./store.ts";

const TICK_MS = 250;

export type Timed = Pick<PendingQuestions, "record" | "receivedAt">;

/**
 * The remaining seconds, or undefined if the countdown was stopped. Only differences on the same clock are used, so
 * that the backend's and the page's clocks need not agree.
 */
export function interactionCountdown({ record, receivedAt }: Timed, now: number): number | undefined {
  if (record.timerState === "stopped") return undefined;
  return Math.max(0, Math.ceil((record.deadlineAt - record.serverNow - (now - receivedAt)) / 1000));
}

export function useSecondsLeft(request: Timed): number | undefined {
  const [secondsLeft, setSecondsLeft] = useState(() => interactionCountdown(request, Date.now()));
  useEffect(() => {
    const tick = () => setSecondsLeft(interactionCountdown(request, Date.now()));
    tick();
    if (request.record.timerState === "stopped") return;
    const timer = setInterval(tick, TICK_MS);
    return () => clearInterval(timer);
  }, [request]);
  return secondsLeft;
}
