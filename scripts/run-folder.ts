/**
 * The temporary folder for one run of the tests or benchmarks. It is deleted at the end of the run, with all files that
 * failed tests have left. The folder of a run that was killed is deleted before the next run.
 */
import { mkdirSync, readdirSync, realpathSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

const PREFIX = "quorvel-run-";
const PARENT = realpathSync.native(tmpdir());

export const RUN_FOLDER = join(PARENT, `${PREFIX}${process.pid}`);

/** The environment variables that make `tmpdir` return this folder on every system. */
export const RUN_ENVIRONMENT = { TMPDIR: RUN_FOLDER, TMP: RUN_FOLDER, TEMP: RUN_FOLDER };

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

// A browser that is closing may still write files. Only this form reads the folders again for each attempt.
const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 20 });

export async function setup(): Promise<void> {
  const left = readdirSync(PARENT).filter(
    (name) => name.startsWith(PREFIX) && !isRunning(Number(name.slice(PREFIX.length))),
  );
  await Promise.all(left.map((name) => remove(join(PARENT, name)).catch(() => {})));
  mkdirSync(RUN_FOLDER, { recursive: true });
}

export function teardown(): Promise<void> {
  return remove(RUN_FOLDER);
}
