/**
 * Runs one update at a time, from the page's request until the quit takes it over. Meanwhile the watchdog leaves the
 * backend alone.
 */
import { createUpdateTransaction, type UpdateExecutorLaunch, type UpdateFailure } from "../../services/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";

export function isUpdateTransactionActive({ update }: Launcher): boolean {
  return update?.state === "armed";
}

export function beginUpdateTransaction(launcher: Launcher, reason: string): boolean {
  if (isUpdateTransactionActive(launcher) || isEnding(launcher)) return false;
  launcher.update = createUpdateTransaction({
    onRecord: (record) => logMain(`update abandoned: ${JSON.stringify(record)}`, "WARN"),
  }).begin({ reason });
  launcher.watchdog?.markUpgrading();
  return true;
}

export function abortUpdateTransaction(launcher: Launcher, failure: UpdateFailure): void {
  if (!isUpdateTransactionActive(launcher)) return;
  launcher.update?.abort(failure);
  // If a quit has begun meanwhile, the watchdog stays paused for that.
  if (!launcher.quitting && !launcher.osShutdownOnly) launcher.watchdog?.clearUpgrading();
}

/** Quits for an update. Without `launch`, nothing is started after the exit. */
export function requestUpdateExit(launcher: Launcher, launch?: UpdateExecutorLaunch): boolean {
  if (isEnding(launcher)) return false;
  launcher.pendingTerminalEffect = launch && { kind: "install-update", launch };
  launcher.update?.commit();
  void launcher.app.quit();
  return true;
}

function isEnding({ osShutdownOnly, quitting, pendingTerminalEffect }: Launcher): boolean {
  return osShutdownOnly === true || quitting !== undefined || pendingTerminalEffect !== undefined;
}
