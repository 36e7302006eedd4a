/**
 * Changes that people have asked for, and that wait for results or for cells of the file. A save that is asked for
 * meanwhile has to include them.
 */
import { afterLongWork, nextTask } from "./long-work.tsx";

const coming = new Set<Promise<unknown>>();

export async function asPendingChange<Result>(change: Promise<Result>): Promise<Result> {
  coming.add(change);
  try {
    return await change;
  } finally {
    coming.delete(change);
  }
}

export async function untilChangesArrived(): Promise<void> {
  while (coming.size > 0) {
    await Promise.allSettled(coming);
    // The command that waited continues first, and may start long work.
    await nextTask();
  }
  await afterLongWork();
}
