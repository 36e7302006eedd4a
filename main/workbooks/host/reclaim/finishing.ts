/** The last steps of a close without a question, up to the moment at which the workbook closes for good. */
import { isSameJson } from "../../../../shared/index.ts";
import type { HostedEditorSnapshot } from "../../../../shared/surfaces/index.ts";
import { isSameSaveSource, type ResidentCloseReply, type SaveResult } from "../../../../shared/workbook/index.ts";
import { type HostedCloseResult, hostedSnapshot } from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";
import { hasExternalWork, pageActivity } from "./activity.ts";
import { isUnchangedSince, releaseReclaim, requestPhase } from "./attempt.ts";
import type { ResidentCloseExecution } from "./records.ts";

/** Begins the close. A changed workbook waits for a decision, which the surface manager takes without asking anybody. */
export async function beginCloseForReclaim(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
): Promise<HostedCloseResult> {
  const { prepared, request } = execution;
  if (prepared?.state === "clean") return finish(host, hosted, execution, false);
  if (prepared?.state !== "dirty") throw new Error("RESIDENT_PREPARE_UNCONFIRMED");
  execution.closeHandle = `xlsx-resident-close:${request.attemptId}`;
  return { kind: "decision-required", handle: execution.closeHandle, dirty: true };
}

export async function resolveClose(
  host: WorkbookHost,
  handle: string,
  decision: "save" | "discard" | "cancel",
): Promise<HostedCloseResult> {
  const { hosted, execution } = requireCloseOwner(host, handle);
  if (decision === "cancel") return { kind: "cancelled", snapshot: await cancelClose(host, handle) };
  // Nobody has been asked, so no changes may be discarded.
  if (decision !== "save" || execution.revoked) throw new Error("RESIDENT_SAVE_REJECTED");
  return finish(host, hosted, execution, true);
}

/** Continues the same attempt. A save is never requested twice. */
export async function continueClose(
  host: WorkbookHost,
  handle: string,
  action: "wait" | "cancel-operation",
): Promise<HostedCloseResult> {
  const { hosted, execution } = requireCloseOwner(host, handle);
  if (action === "cancel-operation") return { kind: "cancelled", snapshot: await cancelClose(host, handle) };
  if (!execution.finishing) execution.phases.delete("verify");
  return finish(host, hosted, execution, false);
}

export async function cancelClose(host: WorkbookHost, handle: string): Promise<HostedEditorSnapshot> {
  const { hosted, execution } = requireCloseOwner(host, handle);
  await releaseReclaim(host, execution.identity);
  return hostedSnapshot(hosted);
}

function requireCloseOwner({ hosted }: WorkbookHost, handle: string) {
  for (const each of hosted.values()) {
    const execution = each.reclaiming ?? each.releasedResident;
    if (execution?.closeHandle === handle) return { hosted: each, execution };
  }
  throw new Error(`Hosted xlsx close handle is unknown: ${handle}`);
}

function finish(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
  withSave: boolean,
): Promise<HostedCloseResult> {
  execution.finishing ??= saveAndCommit(host, hosted, execution, withSave).finally(() => {
    execution.finishing = undefined;
  });
  return execution.finishing;
}

async function saveAndCommit(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
  withSave: boolean,
): Promise<HostedCloseResult> {
  if (withSave && !execution.saveStarted) {
    execution.saveStarted = true;
    const saved = await requestPhase(host, hosted, execution, "save");
    if (saved.state !== "clean") throw new Error("RESIDENT_SAVE_UNKNOWN");
  }
  const verified = await requestPhase(host, hosted, execution, "verify");
  if (verified.state !== "clean") throw new Error("RESIDENT_VERIFY_UNKNOWN");

  // From here on the code is synchronous, so what is checked still holds when the workbook closes.
  const { page, prepared, request } = execution;
  const outcome = host.sheets.inspectSheetsResidentSave(page, request.attemptId);
  if (prepared?.state === "dirty") assertSaved(prepared, verified, outcome);
  else if (!isUnchanged(prepared, verified) || outcome) throw new Error("RESIDENT_CHECKPOINT_CHANGED");
  const { busy, hasTarget, source } = pageActivity(host, hosted);
  const isCurrent =
    source && (isSameSaveSource(source, request.source) || isSavedSource(source, request.source, outcome));
  if (!isCurrent || !isUnchangedSince(host, hosted, execution) || hasExternalWork(host, hosted) || busy || !hasTarget) {
    throw new Error("RESIDENT_COMMIT_UNCONFIRMED");
  }
  const isWanted = hosted.externalRevision !== execution.externalRevision;
  if (isWanted || execution.revoked || !isPermitted(execution)) {
    return { kind: "cancelled", snapshot: hostedSnapshot(hosted) };
  }
  hosted.accessClosed = true;
  execution.revoked = true;
  return { kind: "closed", documentRetained: false };
}

function isPermitted({ canCommit }: ResidentCloseExecution): boolean {
  try {
    return canCommit();
  } catch {
    return false;
  }
}

type Checkpoint = Pick<ResidentCloseReply, "userStateDigest" | "mutationRevision">;

function isSameCheckpoint(one: Checkpoint, other: Checkpoint): boolean {
  return one.userStateDigest === other.userStateDigest && one.mutationRevision === other.mutationRevision;
}

function isUnchanged(prepared: ResidentCloseReply | undefined, verified: ResidentCloseReply): boolean {
  return prepared !== undefined && verified.receipt === null && isSameCheckpoint(prepared, verified);
}

/** Checks that the engine's receipt, the page's answer and the prepared state all refer to the same save. */
function assertSaved(prepared: ResidentCloseReply, verified: ResidentCloseReply, outcome: SaveResult | null): void {
  const receipt = outcome && "receipt" in outcome ? outcome.receipt : undefined;
  const isSaved =
    receipt &&
    (outcome?.status !== "adopted" || outcome.cleanup === "complete") &&
    isSameJson(verified.receipt, receipt) &&
    isSameSaveSource(receipt.source, prepared.source) &&
    isSameCheckpoint(receipt.capture, verified) &&
    isSameCheckpoint(receipt.capture, prepared);
  if (!isSaved) throw new Error("RESIDENT_RECEIPT_MISMATCH");
}

/** Tells whether the page shows the file that was written, as it does after an adopted save. */
function isSavedSource(
  current: ResidentCloseReply["source"],
  before: ResidentCloseReply["source"],
  outcome: SaveResult | null,
): boolean {
  if (outcome?.status !== "adopted" || outcome.cleanup !== "complete") return false;
  const { file } = outcome.candidate;
  return (
    isSameSaveSource(outcome.receipt.source, before) &&
    current.workbookSessionId === before.workbookSessionId &&
    current.rendererEpoch === before.rendererEpoch &&
    current.sessionId === file.sessionId &&
    current.sha256 === file.sha256 &&
    current.sha256 === outcome.receipt.artifactSha256
  );
}
