/**
 * Handles a failed start: records it, finds its code, and shows it on the splash page or, without a window, in a
 * message box.
 */
import type { DesktopApp } from "@quorvel/desktop";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import {
  type Installation,
  resolveLumaroUserDataRoot,
  showWithoutWindow,
  writeCrashReport,
  writeToStandardError,
} from "../../base/index.ts";
import {
  buildStartupDiagnosticText,
  buildStartupErrorMessage,
  classifyStartupFailure,
  describeStartupFailure,
  findDataRefusal,
  readStartupFailureFirstCause,
  recordLauncherStartupFailure,
  resolveRuntimeStatePath,
} from "../../services/index.ts";
import { ORLET_PELLIX_NOT_INSTALLED, pellixDownloadUrl } from "../edition/pellix.ts";
import { logMain, tryOrLog } from "../log.ts";
import { type Launcher, launchIdentity } from "../state.ts";

const MAX_BOX_TEXT_LENGTH = 4096;
const PELLIX_GUIDANCE = { code: ORLET_PELLIX_NOT_INSTALLED, message: "未检测到Pellix助手" };

export async function handleStartupFailure(launcher: Launcher, thrown: unknown): Promise<void> {
  const { app, installation, mainWindow } = launcher;
  const error = thrown instanceof Error ? thrown : new Error(String(thrown));
  // A quit stops the services, so failures during it are expected.
  if (launcher.quitting) return logMain(`startup aborted by user quit: ${error.message}`);
  const hasWindow = mainWindow.getMainWindow() !== undefined;
  if (!hasWindow && (mainWindow.wasCreated || errorCode(error) === "DESKTOP_DESTROYED")) {
    // A destroyed window has already begun a quit.
    return logMain(`startup aborted by destroyed-window race: ${error.message}`, "WARN");
  }

  logMain(`startup failed: ${error.message}`, "ERROR");
  await tryOrLog("startup crash report", () => writeCrashReport(error, { phase: "1b-i startup" }), "ERROR");
  const logPath = resolveRuntimeStatePath(installation);
  const verdict = await classify(launcher, error, logPath);
  // Only the error's own message is used, since the logs may contain that of an earlier start.
  const { code, message } = hasWindow && error.message.includes(ORLET_PELLIX_NOT_INSTALLED) ? PELLIX_GUIDANCE : verdict;
  recordLauncherStartupFailure({ ...launchIdentity(launcher), causeCode: code, suggestion: message, logPath });
  if (hasWindow) {
    mainWindow.showSplash(pellixDownloadUrl(installation));
    launcher.startupState.update({ phase: "FAILED", errorCode: code, rootCauseCode: code, message, logPath });
    mainWindow.bringToFront();
    return;
  }

  const text = `${message}\n\n错误码：${code}`.slice(0, MAX_BOX_TEXT_LENGTH);
  writeToStandardError(text);
  const showBox = () => app.dialogs.showMessageBox({ type: "error", title: "Lumaro 启动失败", message: text });
  const shown = app.start().then(showBox);
  await tryOrLog("startup error dialog", () => shown.catch(() => showWithoutWindow(app, message)), "ERROR");
  // The program exits at once. Otherwise an instance without a window would refuse the next start.
  await app.exit(1);
}

/**
 * Handles the failure of a launch that can't find out whether it is the first. Another instance may be using the
 * browser.
 */
export async function failBeforeLock(app: DesktopApp, installation: Installation, error: unknown): Promise<void> {
  logMain(`startup failed: ${errorMessage(error)}`, "ERROR");
  const reason = (await findDataRefusal(dataFolders(app), error)) ?? error;
  const code = classifyStartupFailure(buildStartupDiagnosticText(reason, installation));
  const message = buildStartupErrorMessage(reason, code, installation);
  writeToStandardError(message);
  await tryOrLog("startup error page", () => showWithoutWindow(app, message), "ERROR");
  await app.exit(1);
}

const dataFolders = ({ paths }: DesktopApp) => [paths.userData, resolveLumaroUserDataRoot()];

async function classify({ app, installation }: Launcher, error: Error, runtimeStatePath: string | undefined) {
  const refusal = await findDataRefusal(dataFolders(app), error);
  const reason = refusal ?? error;
  const firstCause = refusal ? undefined : readStartupFailureFirstCause(installation);
  const code = firstCause?.code ?? classifyStartupFailure(buildStartupDiagnosticText(reason, installation));
  if (firstCause) {
    logMain(`startup failure first-cause: ${firstCause.hostCode}${firstCause.hostCode === code ? "" : ` -> ${code}`}`);
  }
  logMain(`startup failure classified: [${code}] ${describeStartupFailure(code)}`, "ERROR");
  return { code, message: buildStartupErrorMessage(reason, code, installation, runtimeStatePath) };
}
