/** Shared by all parts of the main process: paths, the log, preferences and the started desktop. */

export { type DesktopActivation, isSchemeUri, parseActivationUri, URL_SCHEMES } from "./activation-uri.ts";
export { chooseAgentPorts } from "./agent-ports.ts";
export { captureStill } from "./capture-still.ts";
export { CLOSE_KEY, isCloseKey } from "./close-key.ts";
export {
  configureLumaroUserDataRoot,
  editionId,
  homeFolder,
  isCarrierId,
  readDeploymentDistributionId,
  readPackagedDistributionId,
  resolveLumaroUserDataRoot,
} from "./data-root.ts";
export { createDesktopApp, engineSettings, logUnsupported } from "./desktop.ts";
export { DESKTOP_FAILURES, SLOW_BROWSER, showWithoutWindow } from "./desktop-failures.ts";
export { startDetached } from "./detached.ts";
export { readBundledDistributionPayload } from "./distributions.ts";
export { DocumentQueue, decksAmong, documentsAmong, MAX_DOCUMENTS_A_LAUNCH } from "./document-queue.ts";
export { summarizeFault } from "./fault-summary.ts";
export {
  bootstrap,
  classifyUnhandledRejection,
  type MainProcessFaultContext,
  recordMainProcessFault,
  registerRejectionAllowlistEntry,
  setMainProcessFaultContextProvider,
  writeCrashReport,
} from "./faults.ts";
export { FontScale, pinZoomFactorOnDomReady, setZoomFactorOnDomReady } from "./font-scale.ts";
export {
  bridgePath,
  describeInstallation,
  type Installation,
  iconPath,
  pageFolder,
  pagePath,
  resolveProjectRoot,
  workerPath,
} from "./installation.ts";
export { appendLog, type LogLevel, logFilePath, withoutQueries, writeToStandardError } from "./log.ts";
export { Preferences } from "./preferences.ts";
export { launcherProxy } from "./proxy-hint.ts";
export { recordScreen, type ScreenRecording } from "./record-screen.ts";
export { launchCommandOf, restartWithoutConsole } from "./restart-without-console.ts";
export { readEnvFile, readSetting } from "./settings.ts";
export { CommittedShutdownError, ShutdownSequence, type ShutdownStep } from "./shutdown-sequence.ts";
export { TrustedInputs } from "./trusted-inputs.ts";
export { FIRST_BOUNDS, FIRST_SIZE, readWindowPlacement } from "./window-placement.ts";
export { resolveXlsxSurfaceMode } from "./xlsx-surface-mode.ts";
