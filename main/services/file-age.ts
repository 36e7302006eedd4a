import { statSync } from "node:fs";
import { orElse } from "../../shared/index.ts";

/** Whether a file was modified since then. False if it can't be read. */
export function wasModifiedSince(path: string, timeMs: number): boolean {
  return orElse(() => statSync(path).mtimeMs >= timeMs, false);
}
