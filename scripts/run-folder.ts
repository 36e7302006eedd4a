/**
 * The temporary folder of one run of the tests or benchmarks. It goes when the run ends, with whatever a test that
 * failed has left in it. What a killed run has left goes before the next one.
 */
import { mkdirSync, readdirSync, realpathSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

const PREFIX = "quorvel-run-";
const PARENT = realpathSync.native(tmpdir());

export const RUN_FOLDER = join(PARENT, `${PREFIX}${process.pid}`);

/** Has `tmpdir` answer that folder, on every system. */
export const RUN_ENVIRONMENT = { TMPDIR: RUN_FOLDER, TMP: RUN_FOLDER, TEMP: RUN_FOLDER };

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

// A browser that is ending still writes, and only this form looks into the folders again when it retries.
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
