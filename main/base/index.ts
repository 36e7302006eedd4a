/** What every part of the main process stands on: where things lie, the log, preferences and the started desktop. */
export {
  homeFolder,
  isCarrierId,
  readDeploymentDistributionId,
  readPackagedDistributionId,
  resolveLumaroUserDataRoot,
} from "./data-root.ts";
export { createDesktopApp, engineSettings, logLack } from "./desktop.ts";
export { readEnvFile } from "./env-file.ts";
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
  pageFolder,
  pagePath,
  resolveProjectRoot,
  workerPath,
} from "./installation.ts";
export { appendLog, type LogLevel, logFilePath } from "./log.ts";
export { type PreferenceKey, Preferences } from "./preferences.ts";
