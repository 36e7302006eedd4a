import { runUnobserved } from "../../shared/index.ts";

/** The timer doesn't keep the process alive, and its work can't bring it down. */
export function inBackground(delayMs: number, work: () => unknown): NodeJS.Timeout {
  return setTimeout(runUnobserved, Math.max(0, delayMs), work).unref();
}
