/**
 * Retries operations on files that another program has open. Windows refuses to rename, replace or delete these. Virus
 * scanners, indexers and synchronisation programs open each new file for a moment.
 */
import * as fs from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";

const REFUSALS: readonly unknown[] = ["EPERM", "EACCES", "EBUSY"];
const PAUSES_MS = [10, 20, 40, 80, 160, 320, 640, 1280];
/** The pauses of synchronous retries, which block the process. */
const BLOCKING_PAUSES_MS = PAUSES_MS.slice(0, 6);

/**
 * Tells whether a file is only locked by another program. On other systems, the same error means that the user lacks
 * permission, and is final.
 */
function isHeld(error: unknown, system: NodeJS.Platform): boolean {
  return system === "win32" && error instanceof Error && "code" in error && REFUSALS.includes(error.code);
}

export async function retryWhileHeld<T>(work: () => Promise<T>, system = process.platform): Promise<T> {
  for (const pause of PAUSES_MS) {
    try {
      return await work();
    } catch (error) {
      if (!isHeld(error, system)) throw error;
    }
    await sleep(pause);
  }
  return work();
}

export function retryWhileHeldSync<T>(work: () => T, system = process.platform): T {
  for (const pause of BLOCKING_PAUSES_MS) {
    try {
      return work();
    } catch (error) {
      if (!isHeld(error, system)) throw error;
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, pause);
  }
  return work();
}

export function rename(from: string, to: string): Promise<void> {
  return retryWhileHeld(() => fs.promises.rename(from, to));
}

export function renameSync(from: string, to: string): void {
  retryWhileHeldSync(() => fs.renameSync(from, to));
}
