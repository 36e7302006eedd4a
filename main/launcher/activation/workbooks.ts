/**
 * Opens workbooks that the system has passed to the program, in windows of their own. If that isn't possible, the
 * person is told.
 */
import { CodedError, errorMessage } from "../../../shared/index.ts";
import { documentsAmong, MAX_DOCUMENTS_A_LAUNCH } from "../../base/index.ts";
import { logMain } from "../log.ts";
import type { Launcher } from "../state.ts";

const HOST_STARTUP_MS = 30_000;
const MIN_MS_BETWEEN_WARNINGS = 2000;
/** The extensions of workbooks. Only .xlsx files open in this way; for the others, the person is told about theirs. */
const EXTENSIONS = [".xlsx", ".xlsm", ".xls"];

let lastXlsxOpenWarningAt = 0;

export function queueXlsxDocuments(launcher: Launcher, args: readonly string[], workingFolder: string): void {
  const paths = documentsAmong(EXTENSIONS, args, workingFolder);
  if (paths.length === 0) return;
  const refusal = refusalNow(launcher);
  if (refusal || paths.length > MAX_DOCUMENTS_A_LAUNCH) {
    reportXlsxOpenFailure(launcher, refusal ?? "XLSX_ACTIVATION_LIMIT");
  }
  if (refusal) return;
  void launcher.workbookQueue.add(paths.slice(0, MAX_DOCUMENTS_A_LAUNCH));
  if (!launcher.workbooks) setTimeout(giveUpWaiting, HOST_STARTUP_MS, launcher).unref();
}

function refusalNow({ quitting, xlsxSurfaceMode, xlsxHostInitFailed }: Launcher): string | undefined {
  if (quitting) return "XLSX_OPEN_SHUTTING_DOWN";
  if (xlsxSurfaceMode !== "independent-window") return "XLSX_HOST_UNAVAILABLE";
  return xlsxHostInitFailed ? "XLSX_HOST_INIT_FAILED" : undefined;
}

function giveUpWaiting(launcher: Launcher): void {
  if (launcher.workbooks || launcher.workbookQueue.isIdle) return;
  launcher.workbookQueue.clear();
  reportXlsxOpenFailure(launcher, "XLSX_HOST_STARTUP_TIMEOUT");
}

/** Opens a workbook from the queue. Never fails. */
export async function openXlsxDocument(launcher: Launcher, path: string): Promise<void> {
  try {
    if (launcher.quitting) throw new Error("XLSX_OPEN_SHUTTING_DOWN");
    await launcher.workbooks?.surfaces.openPath(path);
  } catch (error) {
    const message = errorMessage(error);
    if (/^XLSX_OPEN_[A-Z_]+$/.test(message)) return reportXlsxOpenFailure(launcher, message);
    logMain(`XLSX open failed: ${message}`, "WARN");
    // Errors with a code have a message that is written for the person.
    reportXlsxOpenFailure(launcher, "XLSX_OPEN_FAILED", error instanceof CodedError ? message : undefined);
  }
}

export function reportXlsxOpenFailure({ app, mainWindow }: Launcher, code: string, detail?: string): void {
  logMain(`XLSX activation rejected: ${code}`, "WARN");
  if (Date.now() - lastXlsxOpenWarningAt < MIN_MS_BETWEEN_WARNINGS) return;
  lastXlsxOpenWarningAt = Date.now();
  const message = detail ?? xlsxOpenFailureMessage(code);
  app
    .start()
    .then(() => {
      // Without an owner, the dialog would appear behind the window.
      const box = { type: "warning", title: "无法打开工作簿", message } as const;
      return app.dialogs.showMessageBox(box, mainWindow.getMainWindow());
    })
    .catch(() => logMain("XLSX activation warning dialog unavailable", "WARN"));
}

function xlsxOpenFailureMessage(code: string): string {
  switch (code) {
    case "XLSX_OPEN_SHUTTING_DOWN":
      return "应用正在退出，请稍后重新打开。";
    case "XLSX_HOST_UNAVAILABLE":
      return "当前版本未启用独立窗口模式，暂不支持从系统关联打开 .xlsx 文件。";
    case "XLSX_HOST_INIT_FAILED":
      return "独立窗口模式初始化失败，暂时无法打开该工作簿。";
    case "XLSX_OPEN_PATH_INVALID":
      return "这类工作簿请在应用中通过“打开文件…”打开。";
    default:
      return "无法打开该工作簿，请重新从文件管理器选择。";
  }
}
