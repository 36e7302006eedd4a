/**
 * Watches the services of the running program, restarts them, and gives up in the end. Time in which the computer slept
 * doesn't count as a failure.
 */
import { BackendWatchdog, createLowDiskWatch, isUnresponsiveRestart } from "../../services/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { StartedServices } from "../startup/services.ts";
import type { Launcher } from "../state.ts";
import { restartServices } from "./restart.ts";

const GIVE_UP_NOTICE = {
  title: "后台服务自动恢复失败",
  body: "本地服务多次重启未成功，已停止自动恢复。请保存工作后重启 Lumaro。",
  terminal: true,
};

export function superviseServices(launcher: Launcher, services: StartedServices): void {
  const { app, installation, shell } = launcher;
  const lowDisk = createLowDiskWatch({
    folders: [installation.root, app.paths.home],
    showNotification: (notice) => void shell.notifications.showDesktopNotification({ ...notice, force: true }),
    sendToRenderer: () => launcher.activations.sendWhenListening({ type: "disk-low" }),
  });
  const watchdog = new BackendWatchdog({
    probeUrl: services.apiUrl,
    async onRestart(signal, trigger) {
      await restartServices(launcher, services, signal, trigger);
      await lowDisk.flushDiskLowNoticeToRenderer();
    },
    onStateChange(state, reason) {
      if (state === "Healthy") {
        launcher.activations.onServicesHealthy();
        void launcher.decks.drain();
      }
      if (state === "Restarting" && isUnresponsiveRestart(reason)) lowDisk.beginDiskLowWatch();
      if (state === "Disabled" && reason !== "stop()") giveUp(launcher, reason);
    },
  });
  launcher.watchdog = watchdog;
  watchdog.start();
  if (launcher.osShutdownOnly) watchdog.markUpgrading();

  const { power } = app.system;
  power.on("suspend", () => {
    launcher.recovery.coordinator.onSuspend();
    watchdog.notifySuspend();
  });
  power.on("resume", () => onResume(launcher, watchdog));
}

function giveUp({ recovery, mainWindow, shell }: Launcher, reason: string): void {
  logMain(`backend watchdog gave up: ${reason}`, "ERROR");
  recovery.coordinator.onBackendRecoveryOutcome("budget-exhausted", null, { reason });
  mainWindow.send({ type: "backend-gave-up", reason });
  void tryOrLog("watchdog give-up notification", () => shell.notifications.showDesktopNotification(GIVE_UP_NOTICE));
}

function onResume({ recovery, mainWindow }: Launcher, watchdog: BackendWatchdog): void {
  const desktopRecoveryId = recovery.coordinator.onResume() ?? undefined;
  watchdog.notifyResume(desktopRecoveryId);
  recovery.monitor.beginHandshakeWindow("system-resume");
  if (desktopRecoveryId) recovery.coordinator.markWebResumeSent();
  mainWindow.send({ type: "system-resume", ...(desktopRecoveryId && { desktopRecoveryId }) });
}
