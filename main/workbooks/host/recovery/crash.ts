/** Recovers a workbook once after its page has crashed, with the agents' writes that are on disk. */
import { isOneOf } from "../../../../shared/index.ts";
import { type CrashReason, emitHosted } from "../../../editor-surface/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { PendingRecovery, XlsxHostedWorkbook } from "../state/hosted.ts";
import { readSaveRecoveryBundle } from "./bundles.ts";
import { markRecoveryUnavailable, type RecoveryLoss } from "./capture.ts";

export function containCrash(host: WorkbookHost, hosted: XlsxHostedWorkbook, why: string): void {
  const { page, rendererState, recovery, durableRecovery } = hosted;
  const isKnown = rendererState === "crash-contained";
  if (hosted.accessClosed || (isKnown && recovery === undefined)) return;
  if (isKnown) hosted.crashRecoveryUsed = true;
  const cutOff = [...host.agents.inFlightWrites.values()].filter(({ senderId }) => senderId === page.id);
  for (const write of cutOff) write.crashed = true;
  const loss = lossOf(hosted, cutOff.length > 0);
  invalidateAgentRuntime(host, hosted, "Xlsx renderer crashed while request was in flight");
  if (loss || durableRecovery === undefined) {
    markRecoveryUnavailable(hosted, loss ?? "XLSX_RECOVERY_MISSING");
    return;
  }
  hosted.rendererState = "crash-contained";
  hosted.recovery = durableRecovery;
  const reason: CrashReason = isOneOf(why, ["crashed", "killed", "oom"]) ? why : "unknown";
  emitHosted(hosted, { kind: "renderer-crash-contained", reason, recovery: durableRecovery });
}

/** The reason why the record can't be used, if there is one. */
function lossOf(hosted: XlsxHostedWorkbook, isWriteCutOff: boolean): RecoveryLoss | undefined {
  const { crashRecoveryUsed, uncertainWriteGeneration, resyncGeneration } = hosted;
  if (crashRecoveryUsed) return "XLSX_RECOVERY_SECOND_CRASH";
  return isWriteCutOff || uncertainWriteGeneration === resyncGeneration ? "XLSX_RECOVERY_IN_FLIGHT_WRITE" : undefined;
}

export function assertRecoverable({ crashRecoveryUsed, durableRecovery }: XlsxHostedWorkbook): string {
  if (crashRecoveryUsed) throw new Error("XLSX_RECOVERY_SECOND_CRASH: reopen the workbook");
  if (durableRecovery === undefined) throw new Error("XLSX_RECOVERY_MISSING: reopen the workbook");
  return durableRecovery;
}

/**
 * Opens the file again and checks that the writes were made on it. The page gets both when it has loaded. Nothing is
 * prepared if there is a recovery copy with the writes and the person's changes: the page offers that one.
 */
export async function prepareCrashRecovery(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
): Promise<PendingRecovery | undefined> {
  const { page, workbookSessionId, rendererEpoch, agentWrites } = hosted;
  const handle = assertRecoverable(hosted);
  if (agentWrites && (await host.sheets.hasSheetsCopySince(page, agentWrites.lastAtMs))) return undefined;
  const journal = await readSaveRecoveryBundle(host.recoveryRoot, handle);
  if (journal.workbookSessionId !== workbookSessionId) throw new Error("XLSX_RECOVERY_WORKBOOK_MISMATCH");
  const workbook = await host.sheets.resyncSheetsWorkbook(page, workbookSessionId);
  if (workbook.sessionId === journal.sidecarSessionId) throw new Error("XLSX_RECOVERY_SIDECAR_STALE");
  const { snapshotSha } = await host.sheets.getSheetsWorkbookRecoveryFingerprint(page, workbookSessionId);
  // A later save contains the writes already.
  if (snapshotSha === journal.targetState?.expectedDigest) return { handle, workbook };
  if (snapshotSha !== journal.snapshotSha) throw new Error("XLSX_RECOVERY_BASELINE_CHANGED");
  if (rendererEpoch <= journal.rendererEpoch) throw new Error("XLSX_RECOVERY_EPOCH_STALE");
  return { handle, workbook: { ...workbook, recoveryArtifactId: handle, recoveryJournal: journal } };
}
