/** Starting, finding, watching and stopping the local services, and saying why a start failed. No window is known here. */
export type { ReliabilityEnvelope } from "@quorvel/reliability";
export { resolveApiUrl, resolveFrontendUrl, resolveServiceUrls, type ServiceUrls } from "./host/addresses.ts";
export { childHasExited, type ServiceHostHandle, type ServiceHostProfile } from "./host/handle.ts";
export { waitForServicesStopped } from "./host/ports.ts";
export { type ProfileChoice, resolveServiceHostProfile } from "./host/profile.ts";
export {
  isApiReady,
  isFrontendReady,
  LocalServicesTimeoutError,
  type Readiness,
  waitForServices,
} from "./host/readiness.ts";
export { restartManagedServicesAndReload } from "./host/restart.ts";
export { getNativeRuntimeState, resolveRuntimeStatePath } from "./host/runtime-state.ts";
export { type StartOptions, startManagedServices } from "./host/start.ts";
export { type ServiceStopResult, stopManagedServices, stopManagedServicesDetached } from "./host/stop.ts";
export { SERVICES, type ServiceManifestEntry, validateServiceManifest } from "./manifest.ts";
export { runNativeDpapiHelper } from "./native/data-protection.ts";
export { NativeServiceHostError } from "./native/errors.ts";
export { describeExitCode, examineHostDeath, type ServiceHostDeath } from "./native/exit-code.ts";
export { captureIncidentSnapshot } from "./native/incident-snapshot.ts";
export { resolveNativeServiceHostPath } from "./native/launch-spec.ts";
export { apiRoute, type ProbeResult, probeGet, requestService } from "./probe.ts";
export { buildRecoveryEventEnvelope, RECOVERY_CAUSE_CODES, type RecoveryEvent } from "./reliability/recovery-events.ts";
export {
  DESKTOP_RESOURCE_CAUSE_CODES,
  emitDesktopResourceObservation,
  type ResourceObservation,
  sampleDesktopProcessResources,
} from "./reliability/resources.ts";
export { getDesktopSpoolWriter, resolveReliabilitySpoolDirectory } from "./reliability/spools.ts";
export { recordLauncherStartupFailure } from "./reliability/startup-failures.ts";
export type { Site } from "./site.ts";
export { classifyStartupFailure } from "./startup/classification.ts";
export { describeStartupAction, describeStartupFailure } from "./startup/failure-codes.ts";
export {
  buildStartupDiagnosticText,
  buildStartupErrorMessage,
  readStartupFailureFirstCause,
} from "./startup/failure-report.ts";
export { readRecentStartupLogs } from "./startup/recent-logs.ts";
export { StartupStateController, type StartupStateUpdate } from "./startup/startup-state.ts";
export {
  describeUpdateAttemptFailure,
  isReportableUpdateFailure,
  readPendingUpdateAttempt,
} from "./update/attempt-report.ts";
export {
  DeferredUpdateController,
  type DeferredUpdateEffect,
  deferredUpdateEffect,
  spawnDeferredUpdateExecutor,
  type UpdateExecutorLaunch,
} from "./update/executor.ts";
export { handleUpdateInstall, type UpdateInstallerContext } from "./update/hand-off.ts";
export {
  createUpdateTransaction,
  type UpdateFailure,
  type UpdateTransaction,
  UpdateTransactionStateError,
} from "./update/transaction.ts";
export { clearStaleUpgradeMarker, isUpgradeInProgress, waitForUpgradeComplete } from "./update/upgrade-marker.ts";
export { type BackendRecoveryOutcome, tryControlledBackendRecovery } from "./watchdog/backend-recovery.ts";
export { BackendWatchdog, type RestartTrigger, type WatchdogState } from "./watchdog/backend-watchdog.ts";
export { BLANK_PROBE_EXPRESSION, FrontendWatchdog } from "./watchdog/frontend-watchdog.ts";
export { createLowDiskWatch, DISK_LOW_NOTICE, isFreeRatioLow, isUnresponsiveRestart } from "./watchdog/low-disk.ts";
