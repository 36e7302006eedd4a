/** Creates the launcher's record. This neither needs the browser nor starts anything. */
import type { StartupStateSnapshot } from "../../shared/desktop/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { DocumentQueue, FontScale, Preferences } from "../base/index.ts";
import { DesktopPet } from "../pet/index.ts";
import { getDesktopSpoolWriter, StartupStateController } from "../services/index.ts";
import { createShellServices, restartApp } from "../shell/index.ts";
import { createDesktopRecovery, MainWindow } from "../window/index.ts";
import { Activations } from "./activation/dispatch.ts";
import { logMain } from "./log.ts";
import { requestRestartExit } from "./quit/intent.ts";
import { petSystem } from "./settings.ts";
import { type Launcher, type LaunchFacts, launchIdentity } from "./state.ts";
import { emitResourceSample } from "./supervision/resource-sample.ts";

export function assembleLauncher(facts: LaunchFacts): Launcher {
  const { app, installation } = facts;
  const preferences = new Preferences(app.paths.userData);
  const fontScale = new FontScale(app, preferences);
  const base = { app, installation, preferences, fontScale };
  const mainWindow = new MainWindow(base);
  const startupState = new StartupStateController(
    (snapshot) => publishStartupState(mainWindow, snapshot),
    facts.launchId,
  );
  const shell = createShellServices({ ...base, mainWindow, requestRestart: () => requestRestartExit(launcher) });
  const recovery = createDesktopRecovery({
    ...base,
    ...launchIdentity(facts),
    mainWindow,
    emitEvent: (envelope) => getDesktopSpoolWriter().append(envelope),
    restartApp: () => restartApp(shell.host),
    onRendererRecoveryTerminal: (trigger, desktopRecoveryId) =>
      void emitResourceSample(launcher, {
        causeCode: "RESOURCE_RENDERER_RECOVERY_TERMINAL",
        trigger,
        desktopRecoveryId,
      }),
  });
  const activations = new Activations({
    send: mainWindow.send,
    bringToFront: mainWindow.bringToFront,
    flashTaskbar: () => shell.notifications.flashTaskbar(),
    onThread(threadId) {
      const { workbooks, xlsxSurfaceMode } = launcher;
      if (!workbooks || xlsxSurfaceMode !== "independent-window") return;
      try {
        workbooks.host.bindAgentThreadToHost(threadId, workbooks.surfaces.host);
      } catch (error) {
        logMain(`Xlsx thread binding skipped: ${errorMessage(error)}`, "WARN");
      }
    },
    loadRoute: async (route) => mainWindow.getMainWindow()?.page.load(new URL(route, launcher.urls?.frontendUrl).href),
  });
  const pet = new DesktopPet({
    ...base,
    mainWindow,
    setNotificationGuard: (guard) => shell.notifications.setDesktopPetNotificationGuard(guard),
    system: petSystem(installation),
  });
  const launcher: Launcher = {
    ...facts,
    ...base,
    mainWindow,
    shell,
    pet,
    recovery,
    startupState,
    activations,
    decks: new DocumentQueue(),
    workbookQueue: new DocumentQueue(),
    handledPptxActivationIds: new Set(),
  };
  return launcher;
}

function publishStartupState({ send }: MainWindow, snapshot: StartupStateSnapshot): void {
  const { phase, errorCode = "STARTUP_UNKNOWN", message } = snapshot;
  send({ type: "startup-state", ...snapshot });
  if (phase === "FAILED") send({ type: "startup-failure", code: errorCode, message });
}
