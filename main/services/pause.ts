import { setTimeout as sleep } from "node:timers/promises";
import { ended } from "../../shared/index.ts";

/** Ends early, and without an error, when the signal fires. */
export function sleepInterruptible(ms: number, signal?: AbortSignal): Promise<void> {
  return ended(sleep(ms, undefined, { signal }));
}
