import { homedir } from "node:os";
import { join } from "node:path";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";

export interface Roots {
  /** The data folder of releases up to 1.1.1. */
  readonly legacyRoot: string;
  readonly dataRoot: string;
  /** The folder with the skills. */
  readonly runtimeRoot: string;
}

export function legacyRoots(): Roots {
  const dataRoot = resolveLumaroUserDataRoot();
  return {
    legacyRoot: join(homedir(), "Library", "Application Support", "Quorvel"),
    dataRoot,
    runtimeRoot: process.env.QUORVEL_RUNTIME_ROOT || join(dataRoot, "runtime"),
  };
}
