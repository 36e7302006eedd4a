/** Saves of a captured state, and the view's decisions about the resulting workbooks. */
import { z } from "zod";
import { isWriteProtected, writeFailureCode } from "../../../machine/index.ts";
import { CodedError, errorMessage } from "../../../shared/index.ts";
import {
  isSameSaveSource,
  MAX_SAVE_HANDOFF_BYTES,
  type PersistedReceipt,
  type SaveDecisionAck,
  type SaveDecisionRequest,
  type SavedCandidate,
  type SaveHandoffSource,
  type SaveResult,
  type SaveStatusResult,
  saveDecisionRequestSchema,
  saveHandoffSchema,
  saveStatusRequestSchema,
} from "../../../shared/workbook/index.ts";
import { giveUpCopy } from "../recovery/copies.ts";
import { closeSession } from "../sessions/calls.ts";
import { log } from "../state/runtime.ts";
import type { FileSession, RecordedHandoff, ResidentClose, SheetsView } from "../state/view.ts";
import { boundSource, untilMaySave } from "./source.ts";
import { chooseTarget, currentTarget, targetBeside } from "./targets.ts";
import { type SaveOutcome, type WrittenSave, writeSave } from "./write.ts";

/** The number of results that can still be requested. Each has the properties of a whole workbook. */
const MAX_RECORDED = 8;

/**
 * Saves a workbook. While it is being closed without a question, only that close can save it, and only to its own file.
 */
export async function saveWorkbookHandoff(
  view: SheetsView,
  given: unknown,
  close?: ResidentClose,
): Promise<SaveResult> {
  // The payload can be as large as a workbook, and is validated in the sidecar.
  const { source, capture, target, promptOnTargetConflict, intent, payload } = saveHandoffSchema.parse(given);
  const { saveId } = capture;
  const isOfClose = target.kind === "current" && close !== undefined && isSameSaveSource(close.source, source);
  if (view.backgroundClose !== close || (close && !isOfClose))
    throw new Error("RESIDENT_SAVE_REJECTED: the workbook is being closed");
  const earlier = view.saves.get(saveId);
  if (earlier) return repeated(earlier, source);
  await untilMaySave(view);
  const session = boundSource(view, source);
  if (!session) return { status: "precommit-failed", saveId, code: "SAVE_SOURCE_CHANGED" };

  const record: RecordedHandoff = {
    source,
    attemptId: close?.attemptId,
    phase: "captured",
    decision: null,
    // The result for requests during the save.
    result: { status: "commit-unknown", saveId },
  };
  remember(view, saveId, record);
  const mode = intent === "rewrite-baseline" || target.kind === "choose-target" ? "save-as" : "save";
  const resultOf = (written: WrittenSave) => persisted(written, { source, capture });
  try {
    const outcome = await writeSave({
      view,
      session,
      saveId,
      save: { kind: "payload", payload, mode },
      target: async () =>
        target.kind === "choose-target" || (await isKeptFromAgent(view, session))
          ? newTarget(view, session)
          : currentTarget(view, session, {
              // The person may be in another conversation, in which they would not see the question. In this case the
              // agent asks.
              asks: promptOnTargetConflict === true && !close && !view.isSavedForAgent,
              expectedDigest: target.expectedDigest,
            }),
      onBuilding: () => {
        record.phase = "building";
      },
    });
    record.result = resultFor(outcome, saveId, resultOf);
    if (outcome.kind === "uncertain") record.reconcile = () => reconciled(outcome, saveId, resultOf);
  } catch (error) {
    log(`a save failed: ${errorMessage(error)}`, "ERROR");
    record.result = { status: "precommit-failed", saveId, code: failureCode(error) };
  } finally {
    record.phase = undefined;
  }
  return record.result;
}

/**
 * Whether a person would be asked for another file. An agent's save creates a new file beside the original instead, as
 * for imported files.
 */
async function isKeptFromAgent({ isSavedForAgent }: SheetsView, { target }: FileSession): Promise<boolean> {
  return isSavedForAgent === true && target !== undefined && (await isWriteProtected(target.path));
}

function newTarget(view: SheetsView, session: FileSession) {
  const { path } = session.file;
  return view.isSavedForAgent && path !== undefined ? targetBeside(path, session.file) : chooseTarget(view, session);
}

function remember({ saves }: SheetsView, saveId: string, record: RecordedHandoff): void {
  saves.set(saveId, record);
  for (const [id, { phase }] of saves) if (saves.size > MAX_RECORDED && !phase) saves.delete(id);
}

/** A repeated request returns the earlier result, without saving again. */
function repeated(earlier: RecordedHandoff, source: SaveHandoffSource): SaveResult {
  if (!isSameSaveSource(earlier.source, source)) throw new Error("The id of the save is taken");
  return earlier.result;
}

function failureCode(error: unknown): string {
  const code = writeFailureCode(error);
  if (code !== undefined) return code.slice(0, 128);
  return error instanceof z.ZodError ? "SAVE_REQUEST_INVALID" : "SAVE_FAILED";
}

function resultFor(outcome: SaveOutcome, saveId: string, resultOf: (written: WrittenSave) => SaveResult): SaveResult {
  if (outcome.kind === "written") return resultOf(outcome);
  if (outcome.kind === "uncertain") return { status: "commit-unknown", saveId };
  return { status: outcome.kind === "canceled" ? "dialog-canceled" : "reload-requested", saveId };
}

async function reconciled(
  { reconcile }: Extract<SaveOutcome, { kind: "uncertain" }>,
  saveId: string,
  resultOf: (written: WrittenSave) => SaveResult,
): Promise<SaveResult> {
  const found = await reconcile();
  if (found === "uncertain") return { status: "commit-unknown", saveId };
  return found === "not-written" ? { status: "precommit-failed", saveId, code: "SAVE_NOT_WRITTEN" } : resultOf(found);
}

/** The order of the fields must match their records, since receipts are compared as text. */
function persisted(
  { candidate, target, sheetIdMap }: WrittenSave,
  { source, capture }: Pick<PersistedReceipt, "source" | "capture">,
): SaveResult {
  const receipt: PersistedReceipt = {
    source,
    capture,
    artifactSha256: target.digest,
    target: { path: target.path, expectedDigest: target.digest },
  };
  const available: SavedCandidate = { state: "available", file: candidate.file, sheetIdMap };
  const fits = Buffer.byteLength(JSON.stringify(available)) < MAX_SAVE_HANDOFF_BYTES - 64 * 1024;
  return {
    status: "persisted-not-adopted",
    receipt,
    candidate: fits && sheetIdMap.length > 0 ? available : { state: "unavailable" },
  };
}

export async function getSaveStatus(view: SheetsView, given: unknown): Promise<SaveStatusResult> {
  const { source, saveId, decisionId } = saveStatusRequestSchema.parse(given);
  const record = view.saves.get(saveId);
  if (!record || !isSameSaveSource(record.source, source)) return { status: "unknown" };
  if (record.phase) return { status: "pending", phase: record.phase };
  if (decisionId !== null && record.decision?.decisionId !== decisionId) return { status: "unknown" };
  if (record.result.status === "commit-unknown" && record.reconcile) record.result = await record.reconcile();
  const { decision, result } = record;
  return { status: "found", decision, result };
}

/** A repeated decision returns the earlier answer. */
export function decideSave(view: SheetsView, given: unknown): SaveDecisionAck {
  const request = saveDecisionRequestSchema.parse(given);
  const record = view.saves.get(request.saveId);
  if (!record || !isSameSaveSource(record.source, request.source)) throw refusal("The save is not known");
  if (record.decision) {
    const { decision, result } = record;
    const isSame = decision.decisionId === request.decisionId && decision.action === request.action;
    return { status: isSame ? "replayed" : "conflict", decision, result };
  }
  const { decisionId, action } = request;
  record.result = decided(view, record.result, request);
  record.decision = { decisionId, action };
  return { status: "applied", decision: record.decision, result: record.result };
}

function decided(view: SheetsView, saved: SaveResult, { action, candidateSessionId }: SaveDecisionRequest): SaveResult {
  const session = view.sessions.get(candidateSessionId);
  if (saved.status !== "persisted-not-adopted" || saved.candidate.state !== "available" || !session)
    throw refusal("The saved workbook is not open any more");
  const { receipt, candidate } = saved;
  if (candidate.file.sessionId !== candidateSessionId) throw refusal("The save left another workbook");
  if (action === "discard") {
    closeSession(view, session);
    return { status: "persisted-not-adopted", receipt, candidate: { state: "discarded" } };
  }
  // The view still reads from the previous workbook until it receives this answer. Then it closes that one itself.
  const { bound } = view;
  view.bound = session;
  // A recovery copy may have been written since the save.
  if (bound) void giveUpCopy(bound);
  return { status: "adopted", receipt, candidate, cleanup: "complete" };
}

function refusal(message: string): CodedError {
  return new CodedError("SAVE_CANDIDATE_UNAVAILABLE", message);
}
