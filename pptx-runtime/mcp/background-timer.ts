import { runUnobserved } from "../../shared/index.ts";

/** Runs work after a delay. The timer doesn't keep the process alive, and errors of the work are ignored. */
export function inBackground(delayMs: number, work: () => unknown): NodeJS.Timeout {
  return setTimeout(runUnobserved, Math.max(0, delayMs), work).unref();
}
