/** The reason for a quit, and what follows the exit. */
import { isSchemeUri } from "../../base/index.ts";
import type { LifecycleIntent } from "../../slides/host/index.ts";
import { GPU_COMPAT_RESET } from "../engine/gpu-compat.ts";
import { logMain } from "../log.ts";
import { CONFIGURE_EXCEL_ADDIN, EXIT_AFTER_CONFIGURE } from "../settings.ts";
import type { Launcher } from "../state.ts";
import { isUpdateTransactionActive } from "../update/transaction.ts";

/** The arguments that only apply to a single launch, and aren't passed to the next. */
const FLEETING = [GPU_COMPAT_RESET, CONFIGURE_EXCEL_ADDIN, EXIT_AFTER_CONFIGURE];

export function requestedLifecycleIntent({ osShutdownOnly, pendingTerminalEffect }: Launcher): LifecycleIntent {
  return osShutdownOnly ? "os-shutdown" : (pendingTerminalEffect?.kind ?? "quit");
}

/**
 * Requests a restart. The relaunch is only registered at the end of the quit, so that a refused quit doesn't cause one.
 */
export function requestRestartExit(launcher: Launcher): void {
  const { osShutdownOnly, quitting, pendingTerminalEffect } = launcher;
  const isTaken = isUpdateTransactionActive(launcher) || pendingTerminalEffect?.kind === "install-update";
  if (isTaken || osShutdownOnly || quitting) {
    logMain("restart rejected: another update or shutdown attempt already owns the terminal flow", "WARN");
    return;
  }
  launcher.pendingTerminalEffect = { kind: "restart" };
  void launcher.app.quit();
}

/** Notes a shutdown of the system. The quit follows when the system asks for it. */
export function enterOsShutdownOnly(launcher: Launcher): void {
  if (launcher.osShutdownOnly) return;
  launcher.osShutdownOnly = true;
  launcher.pendingTerminalEffect = undefined;
  launcher.watchdog?.markUpgrading();
  logMain("OS session end detected; suppressing restart/update side effects", "WARN");
}

/**
 * Makes the program start again after this quit, because another launch has asked for it. The lock is held until the
 * exit, so the other launch can't run itself.
 */
export function queueReopen(launcher: Launcher): void {
  launcher.relaunchAfterQuit = true;
  logMain("reopen requested during shutdown; relaunch queued");
  // The exit may have begun already, but a relaunch can still be registered.
  if (!launcher.app.isReady) armRelaunch(launcher);
}

export function armRelaunch({ app, args, pendingTerminalEffect, relaunchAfterQuit }: Launcher): void {
  // The program's own addresses have been handled already.
  const lasting = args.filter((arg) => !isSchemeUri(arg) && !FLEETING.includes(arg));
  if (pendingTerminalEffect?.kind === "restart") {
    logMain("restart armed after PPT workspace shutdown commit", "WARN");
    app.relaunch(lasting);
  } else if (relaunchAfterQuit) {
    logMain("shutdown complete; relaunching after queued reopen request");
    // The documents of the other launch are in the spool, and those of this launch must not be opened again.
    app.relaunch(lasting.filter((arg) => !/\.(pptx|xlsx)$/i.test(arg)));
  }
}
