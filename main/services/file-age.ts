import { statSync } from "node:fs";

/** False as well for a file that can't be looked at. */
export function wasModifiedSince(path: string, timeMs: number): boolean {
  try {
    return statSync(path).mtimeMs >= timeMs;
  } catch {
    return false;
  }
}
