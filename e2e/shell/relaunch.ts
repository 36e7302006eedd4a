import { isPidAlive } from "@quorvel/service-host";
import { expect, onTestFinished } from "vitest";
import { type Home, START_PATIENCE_MS, until } from "../driver/index.ts";

/** The ids of the processes that have held the lock, in order. */
export function instancesIn(home: Home): number[] {
  return [...home.log.matchAll(/instance \{"pid":(\d+).*"singleInstanceLockAcquired":true/g)].map(([, id]) =>
    Number(id),
  );
}

/** Waits for the instance that the first one has started at its end. It is quit after the test. */
export async function expectRelaunch(home: Home): Promise<void> {
  const count = (text: string) => () => home.log.split(text).length - 1;
  const id = await until("the next instance", () => instancesIn(home)[1], START_PATIENCE_MS);
  onTestFinished(async () => {
    // On Windows, the signal ends the program at once.
    const hasQuit = () => count("before-quit cleanup complete")() === 2 || !isPidAlive(id);
    if (!hasQuit()) process.kill(id, "SIGTERM");
    await until("its quit", hasQuit, START_PATIENCE_MS);
  });
  await expect.poll(count("Phase 1b-iii ready"), { timeout: START_PATIENCE_MS }).toBe(2);
}
