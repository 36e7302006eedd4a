/** The steps of a quit after the point of no return. Each runs even if the one before it failed. */
import { type ServiceHostHandle, stopManagedServices, stopManagedServicesDetached } from "../../services/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { Launcher } from "../state.ts";
import { armRelaunch } from "./intent.ts";

const STOP_TIMEOUT_MS = 10_000;

export async function tearDown(launcher: Launcher, exitCode: number): Promise<never> {
  const { app, shell, serviceChild } = launcher;
  launcher.watchdog?.stop();
  await tryOrLog("disposeDesktopPet", () => launcher.pet.disposeDesktopPet());
  await tryOrLog("native service stop", () => serviceChild && stopServices(serviceChild), "ERROR");
  await tryOrLog("disposeTray", () => shell.tray.disposeTray());
  await tryOrLog("stopPreventSleepForShutdown", () => shell.sleepBlocking.stopPreventSleepForShutdown());
  armRelaunch(launcher);
  logMain("before-quit cleanup complete, exiting process");
  await app.exit(exitCode);
  return process.exit(exitCode);
}

/**
 * Stops the services without waiting for their ports. The lock is held until the exit, and the next instance waits for
 * the shutdown marker.
 */
async function stopServices(handle: ServiceHostHandle): Promise<void> {
  if (handle.profile === "powershell" && handle.installation.system === "win32") {
    stopManagedServicesDetached({ handle });
    handle.child.kill("SIGKILL");
    return;
  }
  const result = await stopManagedServices({ handle, reason: "application-exit", timeoutMs: STOP_TIMEOUT_MS });
  if (result.status !== "blocked") return;
  logMain(`native service stop blocked; retaining marker: ${result.detail || result.code}`, "ERROR");
}
