import { setTimeout as pause } from "node:timers/promises";

/** The machine may be busy. */
export const PATIENCE_MS = 60_000;
/** A start of the full program is that of four processes, one waiting for the other. */
export const START_PATIENCE_MS = 2 * PATIENCE_MS;

/** The first answer of `look` that is neither false nor absent. */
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
