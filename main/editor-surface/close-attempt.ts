/** The state of a surface while its editor is being closed, and what a host's answer changes in it. */
import { ended, isRecord } from "../../shared/index.ts";
import {
  isPptxCloseFailure,
  type PptxCloseDialogState,
  type PptxCloseFailure,
  type SurfaceCloseResult,
} from "../../shared/surfaces/index.ts";
import type { HostedCloseResult, HostedEditorIdentity } from "./hosted-editor.ts";
import { emitHost, setVisibility, visibilityInSlot } from "./hosts.ts";
import {
  type CloseAttempt,
  type CloseExecution,
  type Manager,
  type ReadyLifecycle,
  type Surface,
  terminate,
} from "./state.ts";

type Closed = Extract<SurfaceCloseResult, { kind: "closed" }>;

/** Begins an attempt to close a surface. Called before the first await, so that no second close begins. */
export function reserve(surface: Surface, origin: ReadyLifecycle): CloseAttempt {
  surface.closeExecution = undefined;
  surface.closeAttempt = { origin };
  surface.state = { lifecycle: "flushing-close" };
  return surface.closeAttempt;
}

export function holdPending(surface: Surface, close: string, pendingClose: PptxCloseDialogState): void {
  surface.state = { lifecycle: "close-pending", close, pendingClose };
  emitHost(surface.host);
}

export function restoreCloseOrigin(manager: Manager, surface: Surface, { focus = true } = {}): void {
  const lifecycle = surface.closeAttempt?.origin ?? "ready-hidden";
  surface.closeAttempt = undefined;
  surface.closeExecution = undefined;
  surface.state = { lifecycle };
  setVisibility(manager, surface, lifecycle === "active-visible" ? visibilityInSlot(manager, surface) : "hidden");
  if (focus && surface.hosted && surface.visibility === "visible") manager.editors.focusHostedEditor(surface.hosted);
  emitHost(surface.host);
}

/**
 * Applies a host's answer, and returns what the page is told. Undefined if the attempt no longer owns the surface; the
 * result was then undone or ignored.
 */
export async function applyCloseResult(
  manager: Manager,
  surface: Surface,
  identity: HostedEditorIdentity,
  result: HostedCloseResult,
  attempt: CloseAttempt | undefined,
): Promise<SurfaceCloseResult | undefined> {
  if (result.kind === "closed") {
    // The editor has reported this itself already.
    if (surface.state.lifecycle === "disposed") return result;
    // An editor whose document has closed is never shown again, whoever owns the surface now.
    return surface.hosted === identity ? release(manager, surface, identity, result) : undefined;
  }
  if (!attempt || surface.closeAttempt !== attempt) {
    if ("handle" in result) await ended(manager.editors.cancelClose(result.handle));
    return undefined;
  }
  // After saving under another name, the close may ask again, and the earlier decision doesn't apply to that.
  surface.closeExecution = undefined;
  if (result.kind === "cancelled") restoreCloseOrigin(manager, surface);
  else if (result.kind === "decision-required") holdPending(surface, result.handle, { kind: result.kind });
  else if (result.kind === "blocked") {
    const { handle, ...blocked } = result;
    holdPending(surface, handle, blocked);
  } else {
    setVisibility(manager, surface, "hidden");
    surface.closeAttempt = undefined;
    surface.state = { lifecycle: "failed-recoverable", recovery: result.recovery };
    emitHost(surface.host);
  }
  return result;
}

function release(manager: Manager, surface: Surface, identity: HostedEditorIdentity, closed: Closed) {
  surface.closeExecution ??= { decision: "save" };
  const execution = surface.closeExecution;
  const { decision } = execution;
  const close = `release:${surface.id}`;
  execution.hostedResult = closed;
  holdPending(surface, close, { kind: "processing", decision, phase: "close" });
  setVisibility(manager, surface, "hidden");
  return track(execution, async () => {
    try {
      await manager.editors.destroyHostedEditor(identity, "closed");
    } catch {
      const outcome = decision === "save" ? "saved" : "discarded";
      const failure = { decision, outcome, code: "VIEW_RELEASE_FAILED", retryable: true } as const;
      return fail(surface, close, { ...failure, stage: "release", canReturnToEditor: false });
    }
    terminate(surface, "disposed");
    emitHost(surface.host);
    return closed;
  });
}

/** Runs a decision's work once. Callers that ask meanwhile wait for it, and later ones get its result. */
export function track(execution: CloseExecution, work: () => Promise<SurfaceCloseResult>): Promise<SurfaceCloseResult> {
  execution.inFlight = work().then((result) => {
    execution.result = result;
    execution.inFlight = undefined;
    return result;
  });
  return execution.inFlight;
}

export function fail(surface: Surface, close: string, failure: PptxCloseFailure): SurfaceCloseResult {
  const result = { kind: "close-failed", failure } as const;
  if (surface.state.lifecycle === "close-pending") holdPending(surface, close, result);
  return result;
}

/**
 * Describes an error for the page. One that doesn't tell what became of the document can't prove that nothing was
 * written.
 */
export function failureOf(error: unknown, { decision }: CloseExecution): PptxCloseFailure {
  if (isRecord(error) && isPptxCloseFailure(error.closeFailure)) return error.closeFailure;
  const code = "CLOSE_RESULT_UNKNOWN";
  return { decision, stage: "persist", outcome: "unknown", code, retryable: false, canReturnToEditor: false };
}
