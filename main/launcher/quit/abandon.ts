/**
 * Ends the program after the browser has crashed, or when the system ends the session. Nobody is asked: unsaved work is
 * saved to the recovery store.
 */
import { ended } from "../../../shared/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { Launcher } from "../state.ts";
import { tearDown } from "./teardown.ts";

export function abandon(launcher: Launcher, reason = "the browser has ended"): void {
  // If the browser never started, the start-up handles that.
  if (!launcher.app.isReady) return;
  logMain(reason, "ERROR");
  launcher.watchdog?.markUpgrading();
  launcher.quitting = leave(launcher, launcher.quitting);
}

async function leave(launcher: Launcher, runningQuit: Promise<void> | undefined): Promise<void> {
  // If a quit was asking the person, its question has closed, and the quit makes the documents editable again first.
  await runningQuit;
  await tryOrLog("keeping unsaved work", () => launcher.slides?.host.abandon(), "ERROR");
  await tryOrLog("closing the workbooks", () => launcher.workbooks?.host.abandon(), "ERROR");
  if (launcher.watchdog) await ended(launcher.watchdog.waitForIdle());
  await tearDown(launcher, 1);
}
