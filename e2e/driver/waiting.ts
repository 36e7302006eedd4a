import { setTimeout as pause } from "node:timers/promises";

/** The machine may be busy. */
export const PATIENCE_MS = 30_000;

/** The first answer of `look` that is neither false nor absent. */
export async function until<Value>(
  what: string,
  look: () => Value | false | undefined | Promise<Value | false | undefined>,
): Promise<Value> {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    const found = await look();
    if (found !== false && found !== undefined) return found;
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${what}`);
    await pause(20);
  }
}
