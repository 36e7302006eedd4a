import { mkdirSync, mkdtempSync, realpathSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { onTestFinished, vi } from "vitest";
import type { Site } from "../site.ts";

export type ScratchSite = ReturnType<typeof scratchSite>;

/** Creates an empty installation with its own data root, for the duration of the test. `bin/` is first on its PATH. */
export function scratchSite({ env, ...others }: Partial<Site> = {}) {
  const root = realpathSync.native(mkdtempSync(join(tmpdir(), "quorvel-site-")));
  onTestFinished(() => rm(root, { recursive: true, force: true, maxRetries: 20 }));
  const path = (name: string) => join(root, name);
  const write = (name: string, content: string | object, mode?: number) => {
    mkdirSync(dirname(path(name)), { recursive: true });
    writeFileSync(path(name), typeof content === "string" ? content : JSON.stringify(content), { mode });
    return path(name);
  };
  const ownEnv: NodeJS.ProcessEnv = {
    PATH: path("bin") + delimiter + process.env.PATH,
    LUMARO_USER_DATA_ROOT: path("data"),
    QUORVEL_RUN_DIR: path("run"),
    QUORVEL_API_PORT: "0",
    ...env,
  };
  return {
    system: process.platform,
    root,
    buildFolder: path("build"),
    packaged: false,
    ...others,
    env: ownEnv,
    path,
    write,
    /** Writes a program in JavaScript, which can use `fs` and its `args`. */
    writeProgram(name: string, code: string): void {
      const preamble = `const fs = require("node:fs"), args = process.argv.slice(2);`;
      const source = write(`${name}.cjs`, `${preamble}\n${code}`);
      write(name, `#!/bin/sh\nexec "${process.execPath}" "${source}" "$@"\n`, 0o755);
    },
  };
}

export function eventually<Value>(check: () => Value | Promise<Value>): Promise<Value> {
  return vi.waitFor(check, { timeout: 60_000, interval: 20 });
}
