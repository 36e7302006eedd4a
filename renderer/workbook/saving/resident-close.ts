/** Answers the host's requests while it closes a workbook that isn't visible. */
import {
  type PersistedReceipt,
  parseResidentCloseReply,
  type ResidentCloseReason,
  type ResidentCloseReply,
  type ResidentCloseRequest,
  type ResidentCloseState,
  type WorkbookBridge,
} from "../../../shared/workbook/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { isBeingWritten, type LazyWorkbook, type ViewContext, whileWriting } from "../view/index.ts";
import { claimResidency } from "./residency.ts";
import { type ResidentSaveExecution, residentSaveBridge } from "./resident-bridge.ts";
import { computeSaveState, isEditingCell } from "./save-state.ts";
import { acceptSaved, mutationRevision, type SentSave, sendSave } from "./save-workbook.ts";
import { endCellEditing } from "./saving.ts";
import { digestOf } from "./user-state.ts";

interface Answer {
  readonly state: ResidentCloseState;
  readonly mutationRevision?: number;
  readonly userStateDigest?: string | null;
  readonly receipt?: PersistedReceipt | null;
  readonly reason?: ResidentCloseReason;
}

const refused = (reason: ResidentCloseReason, state: "blocked" | "unknown" = "blocked"): Answer => ({ state, reason });

interface Shown {
  readonly runtime: GridRuntime;
  readonly state: LazyWorkbook;
}

/** A checkpoint of the workbook's present state, or the reason why there is none. */
function checkpoint({ runtime, state }: Shown): Answer {
  const { saveState, userState } = computeSaveState(runtime, state);
  if (!userState || !saveState.sourceValid) return refused("state-unavailable", "unknown");
  const digest = digestOf(userState);
  return {
    state: saveState.userDirty ? "dirty" : "clean",
    mutationRevision: mutationRevision(state, digest),
    userStateDigest: digest,
  };
}

interface Attempt extends ResidentSaveExecution {
  readonly shown: Shown;
  readonly prepared: Answer;
  sent?: SentSave;
}

type ResidentBridge = Pick<
  WorkbookBridge,
  | "onResidentCloseRequest"
  | "reportResidentCloseReply"
  | "getSaveHandoffSource"
  | "getSaveStatus"
  | "acceptSavedBaseline"
  | "closeWorkbook"
  | "saveWorkbookForResidentClose"
  | "transferResidentSaveEdits"
>;

export function answerResidentClose(view: ViewContext, bridge: ResidentBridge = window.workbookHost): () => void {
  let attempt: Attempt | undefined;

  function shownFor({ source }: ResidentCloseRequest): Shown | Answer {
    const [runtime, state] = [view.gridRef.current, view.lazyWorkbookRef.current];
    if (!runtime || !state || state.disposed) return refused("not-ready", "unknown");
    return state.file.sessionId === source.sessionId ? { runtime, state } : refused("source-changed", "unknown");
  }

  function status(shown: Shown): Answer {
    const { state, runtime } = shown;
    if (isEditingCell(runtime, state)) return refused("active-cell-editor");
    if (state.lease.users > 0 || isBeingWritten(state)) return refused("busy");
    return checkpoint(shown);
  }

  async function prepare(shown: Shown, { attemptId, source }: ResidentCloseRequest): Promise<Answer> {
    if (attempt && !attempt.released) return refused("mutation-reserved");
    if (isBeingWritten(shown.state)) return refused("busy");
    if (!(await endCellEditing(shown.runtime, shown.state))) return refused("commit-failed");
    const reservation = claimResidency(view, attemptId);
    if (!reservation) return refused("busy");
    const prepared = checkpoint(shown);
    if (prepared.state === "clean" || prepared.state === "dirty")
      attempt = { request: { attemptId, source }, reservation, released: false, shown, prepared };
    else reservation.release();
    return prepared;
  }

  async function save(current: Attempt): Promise<Answer> {
    const { runtime, state } = current.shown;
    const sent = await whileWriting(state, () => sendSave(residentSaveBridge(bridge, current), runtime, state, "save"));
    if (!sent) return current.prepared;
    if (sent.result.status === "commit-unknown") return refused("save-unknown", "unknown");
    if (!("receipt" in sent.result)) return refused("save-failed");
    current.sent = sent;
    return { ...current.prepared, state: "clean", receipt: sent.result.receipt };
  }

  function verify({ shown, prepared, sent, reservation }: Attempt): Answer {
    const now = checkpoint(shown);
    if (!reservation?.isCurrent() || now.userStateDigest !== prepared.userStateDigest)
      return refused("checkpoint-changed");
    const receipt = sent && "receipt" in sent.result ? sent.result.receipt : null;
    return prepared.state === "dirty" && !receipt
      ? refused("receipt-mismatch")
      : { ...prepared, state: "clean", receipt };
  }

  /** Releases the workbook, which stays open after all. If it was saved meanwhile, that file becomes its base. */
  async function release(current: Attempt): Promise<Answer> {
    current.reservation?.release();
    current.released = true;
    attempt = undefined;
    const { runtime, state } = current.shown;
    if (current.sent) await acceptSaved(bridge, runtime, state, current.sent);
    return { state: "released" };
  }

  async function answer(request: ResidentCloseRequest): Promise<Answer> {
    const own = attempt?.request.attemptId === request.attemptId ? attempt : undefined;
    if (request.phase === "release") return own ? release(own) : { state: "released" };
    const shown = shownFor(request);
    if (!("runtime" in shown)) return shown;
    if (request.phase === "status") return status(shown);
    if (request.phase === "prepare") return prepare(shown, request);
    if (!own) return refused("not-ready");
    return request.phase === "save" ? save(own) : verify(own);
  }

  const FAILURES = {
    status: refused("state-unavailable", "unknown"),
    prepare: refused("state-unavailable", "unknown"),
    save: refused("save-failed", "unknown"),
    verify: refused("state-unavailable", "unknown"),
    release: refused("release-failed", "unknown"),
  } as const;

  return bridge.onResidentCloseRequest(async (request) => {
    const given = await answer(request).catch((error: unknown) => {
      console.warn("[xlsx] close in the background failed", error);
      return FAILURES[request.phase];
    });
    const reply: ResidentCloseReply = {
      ...request,
      mutationRevision: 0,
      userStateDigest: null,
      receipt: null,
      ...given,
    };
    bridge.reportResidentCloseReply(parseResidentCloseReply(reply));
  });
}
