/** Connects the recovery's coordinator, monitor and page to the main window, and to the requests of its pages. */
import { type DesktopHandlers, ok } from "../../../shared/desktop/index.ts";
import type { MainWindow } from "../main-window.ts";
import { type CoordinatorOptions, DesktopRecoveryCoordinator } from "./coordinator.ts";
import { observed } from "./log.ts";
import { RendererRecoveryMonitor } from "./monitor.ts";
import { PageConnection } from "./page-connection.ts";
import { RecoveryPage, type RecoveryPageOptions } from "./recovery-page.ts";

type DesktopRecoveryOptions = RecoveryPageOptions &
  Pick<CoordinatorOptions, "onRendererRecoveryTerminal"> & { readonly mainWindow: MainWindow };

export interface DesktopRecovery {
  readonly coordinator: DesktopRecoveryCoordinator;
  /** The monitor, which is attached to the main window's page once there is one. */
  readonly monitor: RendererRecoveryMonitor;
  readonly connection: PageConnection;
  readonly handlers: DesktopHandlers<"recovery">;
}

export function createDesktopRecovery(options: DesktopRecoveryOptions): DesktopRecovery {
  const { mainWindow } = options;
  const page = new RecoveryPage(options);
  const coordinator = new DesktopRecoveryCoordinator({
    ...options,
    onTerminal() {
      const snapshot = coordinator.getSnapshot();
      observed("[recovery-page] state broadcast failed", () =>
        mainWindow.send({ type: "recovery-state", ...snapshot }),
      );
      page.showRecoveryPage(snapshot);
    },
  });
  const monitor = new RendererRecoveryMonitor({
    coordinator,
    reloadForRecovery: mainWindow.reloadMainWindowForRecovery,
    resetRecoveryBudget: mainWindow.acknowledgeRendererRecovery,
  });
  const connection = new PageConnection();
  mainWindow.setWindowRecoveryObserver(coordinator);

  const handlers: DesktopHandlers<"recovery"> = {
    ...page.createRecoveryActionHandlers(coordinator),
    "recovery.getState": () => ok(coordinator.getSnapshot()),
    "recovery.handshake"({ generation, ...elements }) {
      connection.onReport(elements);
      const result = coordinator.onHandshake(generation, elements);
      if (result.complete) monitor.noteRecoveryComplete("handshake-complete");
      return ok(result);
    },
    "recovery.acknowledgeResume": ({ desktopRecoveryId, outcome }) =>
      ok({ accepted: coordinator.onWebResumeAck(desktopRecoveryId, outcome) }),
  };
  return { coordinator, monitor, connection, handlers };
}
