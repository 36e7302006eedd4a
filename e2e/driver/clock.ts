import { rm } from "node:fs/promises";
import type { Home } from "./program.ts";

/**
 * Speeds up parts of a main process that is started with `env`. Everything runs at the normal speed, except for the
 * waits within `hurry`.
 */
export function hurriedClock(home: Home) {
  const flag = "hurry";
  return {
    env: { NODE_OPTIONS: `--import=${new URL("hurry.mjs", import.meta.url)}`, HURRY_WHILE: home.path(flag) },
    async hurry<Value>(wait: () => PromiseLike<Value>): Promise<Value> {
      const path = home.write(flag, "");
      try {
        return await wait();
      } finally {
        await rm(path);
      }
    },
  };
}
