/**
 * Starts, finds, monitors and stops the local services, and explains why a start failed. This folder doesn't use the
 * window.
 */
export type { ReliabilityEnvelope } from "@quorvel/reliability";
export { resolveApiUrl, resolveFrontendUrl, resolveServiceUrls, type ServiceUrls } from "./host/addresses.ts";
export { childHasExited, type ServiceHostHandle } from "./host/handle.ts";
export { waitForServicesStopped } from "./host/ports.ts";
export { resolveServiceHostProfile } from "./host/profile.ts";
export { isApiReady, isFrontendReady, waitForServices } from "./host/readiness.ts";
export { restartManagedServicesAndReload } from "./host/restart.ts";
export { getNativeRuntimeState, resolveRuntimeStatePath } from "./host/runtime-state.ts";
export { type StartOptions, startManagedServices } from "./host/start.ts";
export { stopManagedServices, stopManagedServicesDetached } from "./host/stop.ts";
export { SERVICES, validateServiceManifest } from "./manifest.ts";
export { runNativeDpapiHelper } from "./native/data-protection.ts";
export { NativeServiceHostError } from "./native/errors.ts";
export { describeExitCode, examineHostDeath } from "./native/exit-code.ts";
export { captureIncidentSnapshot } from "./native/incident-snapshot.ts";
export { apiRoute, isOwnService, openService, probeGet, requestService } from "./probe.ts";
export { buildRecoveryEventEnvelope, RECOVERY_CAUSE_CODES, type RecoveryEvent } from "./reliability/recovery-events.ts";
export {
  emitDesktopResourceObservation,
  type ResourceObservation,
  sampleDesktopProcessResources,
} from "./reliability/resources.ts";
export { getDesktopSpoolWriter } from "./reliability/spools.ts";
export { recordLauncherStartupFailure } from "./reliability/startup-failures.ts";
export type { Site } from "./site.ts";
export { classifyStartupFailure } from "./startup/classification.ts";
export { findDataRefusal } from "./startup/data-refusal.ts";
export { describeStartupFailure } from "./startup/failure-codes.ts";
export {
  buildStartupDiagnosticText,
  buildStartupErrorMessage,
  readStartupFailureFirstCause,
} from "./startup/failure-report.ts";
export { readRecentStartupLogs } from "./startup/recent-logs.ts";
export { StartupStateController } from "./startup/startup-state.ts";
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
export { createUpdateTransaction, type UpdateFailure, type UpdateTransaction } from "./update/transaction.ts";
export { clearStaleUpgradeMarker, isUpgradeInProgress, waitForUpgradeComplete } from "./update/upgrade-marker.ts";
export { tryControlledBackendRecovery } from "./watchdog/backend-recovery.ts";
export { BackendWatchdog, type RestartTrigger } from "./watchdog/backend-watchdog.ts";
export { FrontendWatchdog } from "./watchdog/frontend-watchdog.ts";
export { createLowDiskWatch, isUnresponsiveRestart } from "./watchdog/low-disk.ts";
