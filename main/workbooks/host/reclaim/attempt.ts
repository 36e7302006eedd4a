/** Reclaims a workbook without a question: it takes no more input, and its page is led through the close. */
import { randomUUID } from "node:crypto";
import { ended } from "../../../../shared/index.ts";
import type { ResidentClosePhase, ResidentCloseReply } from "../../../../shared/workbook/index.ts";
import type { HostedEditorIdentity, HostedFlushResult } from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import { isRegistered, requireHosted, type XlsxHostedWorkbook } from "../state/hosted.ts";
import { placeView } from "../surface/place-view.ts";
import { hasExternalWork, isAnswerTo, pageActivity, touch } from "./activity.ts";
import type { ResidentCloseExecution } from "./records.ts";

export function setHostedReclaiming(
  host: WorkbookHost,
  identity: HostedEditorIdentity,
  reclaiming: boolean,
  canClose = () => true,
): void | Promise<void> {
  return reclaiming ? beginReclaim(host, identity, canClose) : releaseReclaim(host, identity);
}

/**
 * Begins the attempt. This is synchronous, so no write can come in between. The workbook stays closed to everybody
 * until the attempt is given up.
 */
function beginReclaim(host: WorkbookHost, identity: HostedEditorIdentity, canCommit: () => boolean): void {
  const hosted = requireHosted(host, identity);
  if (hosted.accessClosed) throw new Error("RESIDENT_ACCESS_ALREADY_CLOSED");
  if (hosted.reclaiming) return;
  const { page, rendererEpoch, sidecarEpoch, resyncGeneration, externalRevision, resident } = hosted;
  const source = host.sheets.getSheetsResidentSource(page, hosted);
  hosted.reclaiming = {
    request: { protocolVersion: 1, attemptId: randomUUID(), phase: "prepare", source },
    identity,
    page,
    frameId: page.frameId,
    canCommit,
    rendererEpoch,
    sidecarEpoch,
    resyncGeneration,
    externalRevision,
    revoked: false,
    saveStarted: false,
    phases: new Map(),
  };
  hosted.releasedResident = undefined;
  resident.attemptId = undefined;
  page.setInputBlocked(true);
  placeView(hosted);
  host.sheets.beginSheetsResidentClose(page, hosted.reclaiming.request);
}

/** Tells whether the workbook is as it was when the attempt began, but for the attempt's own changes. */
export function isUnchangedSince(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
): boolean {
  const { page, identity, frameId } = execution;
  return (
    host.supervisor !== undefined &&
    isRegistered(host, hosted) &&
    hosted.reclaiming === execution &&
    hosted.identity.generation === identity.generation &&
    hosted.page === page &&
    !page.isDestroyed &&
    page.frameId === frameId &&
    hosted.rendererEpoch === execution.rendererEpoch &&
    hosted.sidecarEpoch === execution.sidecarEpoch &&
    hosted.resyncGeneration === execution.resyncGeneration
  );
}

/** Requests a phase of the close from the page. Each is requested once, and further callers get the same answer. */
export function requestPhase(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
  phase: ResidentClosePhase,
): Promise<ResidentCloseReply> {
  const asked = execution.phases.get(phase) ?? askPage(host, hosted, execution, phase);
  execution.phases.set(phase, asked);
  return asked;
}

async function askPage(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
  phase: ResidentClosePhase,
): Promise<ResidentCloseReply> {
  const request = { ...execution.request, phase };
  const reply = await host.sheets.requestSheetsResidentPhase(execution.page, request);
  if (!isUnchangedSince(host, hosted, execution) || !isAnswerTo(request, reply))
    throw new Error("RESIDENT_REPLY_UNCONFIRMED");
  if (phase === "prepare" && reply.receipt) throw new Error("RESIDENT_RECEIPT_MISMATCH");
  return reply;
}

export async function flushForReclaim(
  host: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  execution: ResidentCloseExecution,
): Promise<HostedFlushResult> {
  const prepared = await requestPhase(host, hosted, execution, "prepare");
  execution.prepared = prepared;
  const { state } = prepared;
  const isLost = await host.sheets.hasSheetsLostFile(execution.page);
  const isUnused = hosted.externalRevision === execution.externalRevision && !hasExternalWork(host, hosted);
  const { busy, hasTarget } = pageActivity(host, hosted);
  if ((state !== "clean" && state !== "dirty") || !isUnused || busy || !hasTarget || isLost) {
    return { kind: "blocked", reason: "renderer-busy" };
  }
  hosted.resident.state = state;
  hosted.resident.busy = false;
  return { kind: "flushed" };
}

/**
 * Gives the workbook back. If the page doesn't confirm that, the workbook stays closed to everybody, and this can be
 * tried again.
 */
export function releaseReclaim(host: WorkbookHost, identity: HostedEditorIdentity): Promise<void> {
  const hosted = requireHosted(host, identity);
  const execution = hosted.reclaiming;
  if (!execution) {
    return hosted.releasedResident ? Promise.resolve() : Promise.reject(new Error("RESIDENT_RELEASE_UNCONFIRMED"));
  }
  execution.revoked = true;
  if (hosted.accessClosed) return Promise.reject(new Error("RESIDENT_ACCESS_ALREADY_CLOSED"));
  execution.releasing ??= release(host, hosted, execution).finally(() => {
    execution.releasing = undefined;
  });
  return execution.releasing;
}

async function release(host: WorkbookHost, hosted: XlsxHostedWorkbook, execution: ResidentCloseExecution) {
  const { page, request } = execution;
  // Otherwise a preparation that is still committing a cell could lock the workbook again after it was given back.
  await Promise.allSettled(execution.phases.values());
  if (execution.finishing) await ended(execution.finishing);
  const outcome = execution.saveStarted ? host.sheets.inspectSheetsResidentSave(page, request.attemptId) : null;
  const isUncertain =
    outcome?.status === "commit-unknown" || (outcome?.status === "adopted" && outcome.cleanup !== "complete");
  if (isUncertain) throw new Error("RESIDENT_SAVE_UNKNOWN");
  const giveBack = { ...request, phase: "release" } as const;
  const reply = await host.sheets.releaseSheetsResidentClose(page, giveBack);
  if (!isUnchangedSince(host, hosted, execution) || !isAnswerTo(giveBack, reply) || reply.state !== "released") {
    throw new Error("RESIDENT_RELEASE_UNCONFIRMED");
  }
  hosted.releasedResident = execution;
  hosted.reclaiming = undefined;
  page.setInputBlocked(false);
  placeView(hosted);
  touch(host, hosted, { isOutside: false });
}
