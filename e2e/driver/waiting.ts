import { setTimeout as pause } from "node:timers/promises";

/** The time limit for steps of a test. It is long, since the computer may be busy. */
export const PATIENCE_MS = 60_000;
/** The time limit for a start of the full program, which involves four processes that wait for each other. */
export const START_PATIENCE_MS = 2 * PATIENCE_MS;

/** Repeats `look` until it returns a value other than false and undefined. */
export async function until<Value>(
  what: string,
  look: () => Value | false | undefined | Promise<Value | false | undefined>,
  patienceMs = PATIENCE_MS,
): Promise<Value> {
  const deadline = Date.now() + patienceMs;
  for (;;) {
    const found = await look();
    if (found !== false && found !== undefined) return found;
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${what}`);
    await pause(20);
  }
}
