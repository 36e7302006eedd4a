/**
 * The page that is shown if all else fails. It needs neither the backend nor the frontend. Each of its three actions
 * can be used once in a run.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { DesktopSystem } from "@quorvel/desktop";
import {
  type DesktopHandlers,
  failure,
  ok,
  type RecoveryAction,
  type RecoverySnapshot,
} from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { type Installation, logFilePath, pagePath } from "../../base/index.ts";
import { buildRecoveryEventEnvelope, RECOVERY_CAUSE_CODES, readRecentStartupLogs } from "../../services/index.ts";
import type { MainWindow } from "../main-window.ts";
import type { DesktopRecoveryCoordinator, RecoveryReporting } from "./coordinator.ts";
import { logRecovery, observed } from "./log.ts";

export interface RecoveryPageOptions extends RecoveryReporting {
  readonly app: { readonly system: Pick<DesktopSystem, "showItemInFolder"> };
  readonly installation: Installation;
  readonly mainWindow: Pick<MainWindow, "getMainWindow" | "manualReloadFromRecoveryPage">;
  readonly restartApp: () => void;
}

export class RecoveryPage {
  readonly #options: RecoveryPageOptions;
  /**
   * The actions that were used. They are stored here and not in the page, so that reloading the page doesn't enable
   * them again.
   */
  readonly #used = new Set<RecoveryAction>();

  constructor(options: RecoveryPageOptions) {
    this.#options = options;
  }

  showRecoveryPage({ reasonCode: reason = "unknown", phase, attempt }: RecoverySnapshot): void {
    const { mainWindow, installation } = this.#options;
    const page = mainWindow.getMainWindow()?.page;
    if (!page) {
      logRecovery("[recovery-page] cannot show: main window gone", "WARN");
      return;
    }
    const used = [...this.#used].join();
    logRecovery(`[recovery-page] showing recovery page (reason=${reason} attempt=${attempt})`, "WARN");
    page
      .loadFile(pagePath(installation, "recovery"), {
        query: { reason, phase, attempt: String(attempt), ...(used && { used }) },
      })
      .then(() => logRecovery("[recovery-page] shown"))
      .catch((error) => logRecovery(`[recovery-page] page load failed: ${errorMessage(error)}`, "ERROR"));
  }

  /**
   * Handles the recovery page's actions. There is no await between checking and marking an action, so it can't run
   * twice.
   */
  createRecoveryActionHandlers(coordinator: DesktopRecoveryCoordinator) {
    return {
      "recovery.retryRenderer": () => this.#retryRenderer(coordinator),
      "recovery.requestBackendRecovery": () => this.#requestBackendRecovery(),
      "recovery.exportDiagnostics": () => this.#exportDiagnostics(coordinator.getSnapshot()),
    } satisfies Partial<DesktopHandlers>;
  }

  #retryRenderer(coordinator: DesktopRecoveryCoordinator) {
    if (this.#used.has("retryRenderer")) return failure("ALREADY_USED", "重试渲染只能执行一次");
    if (!this.#options.mainWindow.manualReloadFromRecoveryPage("recovery-page-retry")) {
      return failure("NO_FRONTEND_URL", "前端地址不可用，无法重试");
    }
    this.#used.add("retryRenderer");
    coordinator.onManualRendererRetry();
    return ok({ reloaded: true });
  }

  #requestBackendRecovery() {
    const { launchId, buildVersion, emitEvent, restartApp } = this.#options;
    if (this.#used.has("requestBackendRecovery")) return failure("ALREADY_USED", "后端恢复只能执行一次");
    this.#used.add("requestBackendRecovery");
    logRecovery("[recovery-page] backend recovery requested — restarting app", "WARN");
    const event = { stage: "recovery.renderer", causeCode: RECOVERY_CAUSE_CODES.manualRetry, terminal: false } as const;
    observed("[recovery-page] event emit failed", () =>
      emitEvent(
        buildRecoveryEventEnvelope({ ...event, launchId, buildVersion, payload: { action: "requestBackendRecovery" } }),
      ),
    );
    restartApp();
    return ok({ restarting: true });
  }

  #exportDiagnostics(recovery: RecoverySnapshot) {
    const { app, installation } = this.#options;
    if (this.#used.has("exportDiagnostics")) return failure("ALREADY_USED", "诊断导出只能执行一次");
    const timestamp = new Date().toISOString();
    const path = join(dirname(logFilePath()), `recovery-diagnostics-${timestamp.replace(/[:.]/g, "")}.txt`);
    try {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, JSON.stringify({ timestamp, recovery, recentLogs: recentLogs(installation) }, null, 2));
    } catch (error) {
      return failure("WRITE_FAILED", `诊断文件写入失败：${errorMessage(error)}`);
    }
    this.#used.add("exportDiagnostics");
    logRecovery(`[recovery-page] diagnostics exported: ${path}`);
    void app.system.showItemInFolder(path).then((shown) => {
      if (!shown.ok) logRecovery(`[recovery-page] reveal failed: ${shown.message}`, "WARN");
    });
    return ok({ path });
  }
}

function recentLogs(installation: Installation): string {
  try {
    return readRecentStartupLogs(installation);
  } catch (error) {
    return `(readRecentStartupLogs failed: ${errorMessage(error)})`;
  }
}
