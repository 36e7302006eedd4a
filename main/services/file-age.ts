import { statSync } from "node:fs";
import { orElse } from "../../shared/index.ts";

/** False as well for a file that can't be looked at. */
export function wasModifiedSince(path: string, timeMs: number): boolean {
  return orElse(() => statSync(path).mtimeMs >= timeMs, false);
}
