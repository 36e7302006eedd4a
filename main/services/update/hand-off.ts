/**
 * Installs an update that the local API has downloaded, at the page's request. The API returns the installer's path
 * only for the single-use token that it gave the page, after checking the file. Then the documents are closed, an
 * executor is prepared, and the program quits.
 */
import { extname } from "node:path";
import { errorMessage, isRecord, parsedJson } from "../../../shared/index.ts";
import { appendLog, type Installation, type LogLevel } from "../../base/index.ts";
import { probeGet } from "../probe.ts";
import { stageUpdateExecutor, type UpdateExecutorLaunch } from "./executor.ts";
import type { UpdateFailure } from "./transaction.ts";

interface UpdateInstallRequest {
  readonly taskId: string;
  readonly handoffToken: string;
}

/** The functions of the launcher that an update needs. */
export interface UpdateInstallerContext {
  readonly installation: Pick<Installation, "root" | "system">;
  /** The API's address. Empty while there is none. It can change when the backend restarts. */
  readonly apiUrl: string;
  /** Reserves the program for an update. False if another update or a quit is running. */
  onUpdateTransactionStart(reason: string): boolean;
  onUpdateTransactionAbort(failure: UpdateFailure): void;
  waitForBackendRecovery(): Promise<void>;
  /** Prepares the documents. False if one stays open, in which case nothing has been changed. */
  prepareUpdate(targetVersion: string): Promise<boolean>;
  verifyUpdate(targetVersion: string): Promise<boolean>;
  cancelPreparedShutdown(): Promise<void>;
  /**
   * Quits the program so that the executor can install. Without `launch`, the system's own installer is open already.
   */
  requestUpdateExit(launch?: UpdateExecutorLaunch): boolean;
  openPath(path: string): Promise<{ readonly ok: true } | { readonly ok: false; readonly message: string }>;
}

const TASK_PREFIX = "version-";
const LOOPBACK_API = /^https?:\/\/127\.0\.0\.1(:\d+)?\//i;
/** The time limit for the API, which may have to compute the installer's digest first. */
const INSTALL_READY_TIMEOUT_MS = 120_000;
const MACOS_PACKAGES = [".dmg", ".zip"];

class UpdateError extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}

const log = (text: string, level?: LogLevel) => appendLog(`[update-installer] ${text}`, level, "update-installer");

/** Begins an update. Undefined if it has begun and the program is about to quit. */
export async function handleUpdateInstall(
  request: UpdateInstallRequest,
  context: UpdateInstallerContext,
): Promise<UpdateFailure | undefined> {
  const { apiUrl } = context;
  if (!LOOPBACK_API.test(apiUrl)) {
    log(`refusing non-loopback apiUrl: ${apiUrl}`, "ERROR");
    return { code: "NON_LOOPBACK", message: "API URL is not loopback" };
  }
  if (!context.onUpdateTransactionStart(request.taskId)) {
    return { code: "LIFECYCLE_CONFLICT", message: "Another update or shutdown is already in progress" };
  }
  try {
    await handOver(request, context);
    return undefined;
  } catch (error) {
    const { code, message } = error instanceof UpdateError ? error : asError("INTERNAL_ERROR", error);
    context.onUpdateTransactionAbort({ code, message });
    return { code, message };
  }
}

async function handOver(request: UpdateInstallRequest, context: UpdateInstallerContext): Promise<void> {
  const expectedVersion = request.taskId.slice(TASK_PREFIX.length);
  await context.waitForBackendRecovery().catch((error) => {
    throw asError("LIFECYCLE_CONFLICT", error);
  });
  const installerPath = await findInstaller(request, context.apiUrl);
  const isPrepared = await context.prepareUpdate(expectedVersion).catch((error) => {
    log(`update preparation failed: ${errorMessage(error)}`, "ERROR");
    throw error;
  });
  if (!isPrepared) throw new UpdateError("SHUTDOWN_CANCELLED", "Update installation was cancelled by an open document");
  try {
    if (context.installation.system === "darwin") await openMacosUpdatePackage(installerPath, context);
    else await leaveToExecutor({ installerPath, expectedVersion }, context);
  } catch (error) {
    await context.cancelPreparedShutdown().catch((cause) => log(`roll-back failed: ${errorMessage(cause)}`, "ERROR"));
    throw error;
  }
}

async function findInstaller(request: UpdateInstallRequest, apiUrl: string): Promise<string> {
  const { taskId, handoffToken } = request;
  log(`probing install-ready: taskId=${taskId} timeout=${INSTALL_READY_TIMEOUT_MS}ms`);
  const query = new URLSearchParams({ taskId, handoffToken });
  const { status, body, error } = await probeGet(
    `${apiUrl}api/download/install-ready?${query}`,
    INSTALL_READY_TIMEOUT_MS,
  );
  const notReady = (message: string) => new UpdateError("INSTALLER_NOT_READY", message);
  if (status !== 200) {
    log(`install-ready not ok (status=${status}, error=${error ?? "none"})`, "WARN");
    throw notReady(`install-ready returned status ${status}`);
  }
  log("install-ready ok, parsing response");
  const answer: unknown = parsedJson(body);
  if (answer === undefined) throw notReady("install-ready returned non-JSON");
  const { status: outcome, filePath, error: complaint } = isRecord(answer) ? answer : {};
  if (outcome !== "success" || typeof filePath !== "string" || !filePath) {
    throw notReady(typeof complaint === "string" && complaint ? complaint : "install-ready did not return a filePath");
  }
  log(`install-ready success, filePath=${filePath}`);
  return filePath;
}

async function leaveToExecutor(
  update: Pick<UpdateExecutorLaunch, "installerPath" | "expectedVersion">,
  context: UpdateInstallerContext,
): Promise<void> {
  const staged = await stageUpdateExecutor(context.installation).catch((error) => {
    log(`failed to spawn executor: ${errorMessage(error)}`, "ERROR");
    throw asError("SPAWN_FAILED", error);
  });
  const isStillPrepared = await context.verifyUpdate(update.expectedVersion).catch((error) => {
    log(`update verification failed: ${errorMessage(error)}`, "ERROR");
    throw error;
  });
  if (!isStillPrepared) throw new UpdateError("RECOVERY_CHANGED", "Recovery changed after downgrade preparation");
  requestExit(context, { ...staged, ...update });
  log(`staged executor for post-commit launch installer=${update.installerPath}`, "WARN");
}

async function openMacosUpdatePackage(path: string, context: UpdateInstallerContext): Promise<void> {
  if (!MACOS_PACKAGES.includes(extname(path).toLowerCase())) {
    throw new UpdateError("UNSUPPORTED_INSTALLER", `macOS update installer must be .dmg or .zip: ${path}`);
  }
  const opened = await context.openPath(path);
  if (!opened.ok) {
    log(`failed to open macOS installer ${path}: ${opened.message}`, "ERROR");
    throw new UpdateError("OPEN_FAILED", opened.message);
  }
  log(`opened macOS installer ${path}, quitting for update`, "WARN");
  requestExit(context);
}

function requestExit(context: UpdateInstallerContext, launch?: UpdateExecutorLaunch): void {
  if (context.requestUpdateExit(launch)) return;
  throw new UpdateError("LIFECYCLE_CONFLICT", "Another application shutdown effect is already pending");
}

function asError(code: string, error: unknown): UpdateError {
  return new UpdateError(code, errorMessage(error));
}
