/** Runs a save: the state is captured and sent, and becomes the new base when the host has written it. */
import { CodedError, pause } from "../../../shared/index.ts";
import {
  cellAddress,
  isSameSaveSource,
  MAX_CELL_TEXT,
  MAX_FORMULA_TEXT,
  pack,
  type SaveCapture,
  type SavedCandidate,
  type SaveHandoffSource,
  type SaveResult,
  type WorkbookBridge,
  type WorkbookCellEdit,
  type WorkbookSaveHandoffRequest,
} from "../../../shared/workbook/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import { untilPointsRenewed, withRenewedPoints } from "../drawings/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { captureJournal, sheetNames } from "../journal/index.ts";
import { settleLastEntry } from "../reading/index.ts";
import { afterLongWork, forHost, isAtLongWork, type LazyWorkbook, type SaveRecords, useWindow } from "../view/index.ts";
import { adoptSaved, type WrittenSave } from "./adopt-saved.ts";
import { BASELINE_MISMATCH } from "./baseline.ts";
import { type TransferBridge, transferSaveEdits } from "./edit-transfer.ts";
import { buildSavePayload } from "./payload.ts";
import { hasUserChanges } from "./save-state.ts";
import { t } from "./texts.ts";
import { digestOf, digestOfBytes, projectUserState, type UserState } from "./user-state.ts";

const CAPTURE_MISMATCH = "SAVE_CAPTURE_MISMATCH";

/** Checks that an answer of the host belongs to this save, and to the file and state that were sent. */
function checkSaveReceipt(
  result: SaveResult,
  expected: { readonly capture: SaveCapture; readonly source: SaveHandoffSource },
): void {
  const { capture, source } = expected;
  if ("saveId" in result && result.saveId !== capture.saveId) throw new CodedError(CAPTURE_MISMATCH, CAPTURE_MISMATCH);
  if (!("receipt" in result)) return;
  const { receipt } = result;
  if (!isSameSaveSource(receipt.source, source)) throw new CodedError(BASELINE_MISMATCH, BASELINE_MISMATCH);
  const keys = ["saveId", "mutationRevision", "payloadDigest", "userStateDigest"] as const;
  if (keys.some((key) => receipt.capture[key] !== capture[key]))
    throw new CodedError(CAPTURE_MISMATCH, CAPTURE_MISMATCH);
}

/** Refuses a cell whose content is too long for files, and names it. A single one would make the whole save fail. */
function checkCellLength(
  { sheetId, row, column, value, formula = "" }: WorkbookCellEdit,
  nameOf: ReadonlyMap<string, string>,
): void {
  if (formula.length <= MAX_FORMULA_TEXT && !(typeof value === "string" && value.length > MAX_CELL_TEXT)) return;
  const cell = `${nameOf.get(sheetId) ?? sheetId}!${cellAddress(row, column)}`;
  throw new UserError(
    t.appCellTooLong({
      cell,
      text: MAX_CELL_TEXT.toLocaleString("en-US"),
      formula: MAX_FORMULA_TEXT.toLocaleString("en-US"),
    }),
  );
}

export type SaveBridge = TransferBridge &
  Pick<WorkbookBridge, "getSaveHandoffSource" | "saveWorkbookHandoff" | "getSaveStatus"> &
  Partial<Pick<WorkbookBridge, "hasLostFile">>;
export type DecidingBridge = SaveBridge &
  Pick<WorkbookBridge, "acceptSavedBaseline" | "closeWorkbook" | "notifyPendingEdits">;

export type SaveMode = "save" | "save-as";

export interface SentSave extends WrittenSave {
  readonly source: SaveHandoffSource;
  readonly capture: SaveCapture;
  readonly result: SaveResult;
  /** Whether all formulas have results in the file. */
  readonly isComputed: boolean;
}

const revisions = new WeakMap<LazyWorkbook, { readonly digest: string; readonly revision: number }>();

/** A number that goes up whenever the state differs from that of the last call. */
export function mutationRevision(state: LazyWorkbook, digest: string): number {
  const known = revisions.get(state);
  if (known?.digest === digest) return known.revision;
  const revision = (known?.revision ?? 0) + 1;
  revisions.set(state, { digest, revision });
  return revision;
}

function captureOf(state: LazyWorkbook, { formulaValues }: SaveRecords, userState: UserState): SaveCapture {
  const digest = digestOf(userState);
  return {
    saveId: crypto.randomUUID(),
    mutationRevision: mutationRevision(state, digest),
    payloadDigest: digestOfBytes(pack({ digest, formulaValues })),
    userStateDigest: digest,
  };
}

/** How often, and how many times, the view asks for the result of a save without a definite answer. */
const ASKING_MS = 500;
const MAX_QUESTIONS = 60;

async function outcomeOf(bridge: SaveBridge, source: SaveHandoffSource, saveId: string): Promise<SaveResult> {
  for (let question = 0; question < MAX_QUESTIONS; question++) {
    const answer = await bridge.getSaveStatus({ source, saveId, decisionId: null });
    if (answer.status === "unknown") return { status: "precommit-failed", saveId, code: "SAVE_UNKNOWN" };
    if (answer.status === "found" && answer.result.status !== "commit-unknown") return answer.result;
    await pause(ASKING_MS);
  }
  return { status: "commit-unknown", saveId };
}

export class SaveCancelled extends Error {}

/** Shows the progress of a save. It can be cancelled until the host writes the file. */
function progressReporter(): (done: number) => void {
  let isCancelled = false;
  let most = 0;
  const cancel = () => {
    isCancelled = true;
  };
  return (done) => {
    if (isCancelled) throw new SaveCancelled();
    most = Math.max(most, done);
    useWindow.setState({ saving: { done: most, cancel } });
  };
}

/** Sends a save. Undefined if there is nothing to save. */
export async function sendSave(
  bridge: SaveBridge,
  runtime: GridRuntime,
  state: LazyWorkbook,
  mode: SaveMode,
): Promise<SentSave | undefined> {
  try {
    return await captureAndSend(bridge, runtime, state, mode);
  } finally {
    useWindow.setState({ saving: undefined });
  }
}

/**
 * How often the page contacts the host while it computes. After a minute of silence, the host would consider the page
 * as hanging.
 */
const CONTACT_EVERY_MS = 10_000;

async function captureAndSend(
  bridge: SaveBridge,
  runtime: GridRuntime,
  state: LazyWorkbook,
  mode: SaveMode,
): Promise<SentSave | undefined> {
  const { file } = state;
  // The file must have the same results as the screen, so the save waits for them.
  const report = progressReporter();
  let lastContact = performance.now();
  const reportComputed = (computed: number) => {
    report(computed / 4);
    if (performance.now() - lastContact < CONTACT_EVERY_MS) return;
    lastContact = performance.now();
    // Any request shows the host that the page is responding.
    bridge.getSaveHandoffSource().catch(() => {});
  };
  let isComputed = await settleLastEntry(runtime, state, reportComputed);
  await untilPointsRenewed(state);
  // People may have started to sort or paste a long list meanwhile, and the file must not have half of that.
  while (isAtLongWork()) {
    await afterLongWork();
    isComputed = await settleLastEntry(runtime, state, reportComputed);
  }
  const payload = buildSavePayload(runtime, state, { withResults: true, isComputed });
  const { formulaValues: _, activeSheetId: __, ...rest } = payload;
  const userState = projectUserState(state.editJournal, rest);
  const chooses = mode === "save-as" || file.needsSaveAs === true;
  // A workbook that is in no file is written even without changes: one restored after a crash, or one whose file was
  // deleted.
  const isNowhere = async () => !hasUserChanges(userState) && (await bridge.hasLostFile?.()) === true;
  const lacksSome = file.restoredFromRecovery === true || state.flags.lacksResults;
  const rewrites = lacksSome || (!chooses && (await isNowhere()));
  if (!chooses && !rewrites && !hasUserChanges(userState)) return undefined;
  const journal = captureJournal(state.editJournal);
  const source = await bridge.getSaveHandoffSource();
  // The host may have reopened the file meanwhile.
  if (source.sessionId !== state.file.sessionId) throw new Error(BASELINE_MISMATCH);
  const capture = captureOf(state, payload, userState);
  const sent = forHost(state, { ...payload, chartEdits: withRenewedPoints(state, payload) });
  const names = sheetNames(state);
  // Sending the edits takes about half of the time of a long save.
  const reportSent = (sent: number) => report(sent / 2);
  const edits = await transferSaveEdits(bridge, state, journal, (edit) => checkCellLength(edit, names), reportSent);
  const request: WorkbookSaveHandoffRequest = {
    source,
    capture,
    target: chooses
      ? { kind: "choose-target" }
      : { kind: "current", expectedDigest: null, lastPersistedSaveId: null, ...file.saveTarget },
    intent: rewrites ? "rewrite-baseline" : "edits",
    promptOnTargetConflict: true,
    payload: { ...sent, ...edits },
  };
  if (edits.editsTransferId) useWindow.setState({ saving: { done: 0.5 } });
  let result: SaveResult;
  try {
    result = await bridge.saveWorkbookHandoff(request);
  } catch (error) {
    // The host may have written the file in spite of the error, so it is asked for the result.
    result = await outcomeOf(bridge, source, capture.saveId).catch(() => Promise.reject(error));
    if (result.status === "precommit-failed" && result.code === "SAVE_UNKNOWN") throw error;
  }
  checkSaveReceipt(result, { capture, source });
  if (result.status === "commit-unknown") {
    result = await outcomeOf(bridge, source, capture.saveId);
    checkSaveReceipt(result, { capture, source });
  }
  return { payload, journal, source, capture, result, isComputed };
}

/**
 * Makes the written file the base of the view. Returns false if the host can't continue with that file, so that it must
 * be reopened.
 */
export async function acceptSaved(
  bridge: Pick<WorkbookBridge, "acceptSavedBaseline" | "closeWorkbook">,
  runtime: GridRuntime,
  state: LazyWorkbook,
  save: SentSave,
): Promise<boolean> {
  const candidate = await acceptedCandidate(bridge, save);
  if (!candidate) return false;
  if (!state.disposed) adoptSaved(runtime, state, save, candidate);
  // The old file is no longer read. Earlier requests are still answered before it is closed.
  bridge.closeWorkbook(save.source.sessionId).catch(() => {});
  state.flags.lacksResults = !save.isComputed;
  return true;
}

async function acceptedCandidate(
  bridge: Pick<WorkbookBridge, "acceptSavedBaseline">,
  { source, capture, result }: SentSave,
): Promise<SavedCandidate | undefined> {
  if (result.status === "adopted") return result.candidate;
  if (result.status !== "persisted-not-adopted" || result.candidate.state !== "available") return undefined;
  const { result: decided } = await bridge.acceptSavedBaseline({
    decisionId: crypto.randomUUID(),
    action: "accept",
    source,
    saveId: capture.saveId,
    candidateSessionId: result.candidate.file.sessionId,
  });
  return decided.status === "adopted" ? decided.candidate : undefined;
}
