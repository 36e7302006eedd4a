/**
 * Closes a surface for the page: commits the editor's input, closes its document as the person decides, and releases
 * the view. The page asks the questions, and the view stays as it is until they are answered.
 */
import {
  type CloseDecision,
  processingState,
  type SurfaceCloseResult,
  type SurfaceHandle,
  type SurfaceSnapshot,
} from "../../shared/surfaces/index.ts";
import { applyCloseResult, fail, failureOf, holdPending, reserve, restoreCloseOrigin, track } from "./close-attempt.ts";
import type { HostedCloseReason } from "./hosted-editor.ts";
import { emitHost } from "./hosts.ts";
import {
  type CloseExecution,
  editorSnapshotOf,
  handleOf,
  isOrdinaryReady,
  isRendererReady,
  type Manager,
  type ReadyLifecycle,
  requireCurrent,
  type Surface,
  snapshotOf,
} from "./state.ts";

export function isTaskProtected(manager: Manager, handle: SurfaceHandle): boolean {
  const { id, hosted } = requireCurrent(manager, handle);
  if (!hosted) return false;
  return manager.protection.isProtected(id, true) || manager.editors.getHostedActivity(hosted).busy;
}

/** Begins a close without an initial question, since another document will take the surface's place. */
export async function beginReplacement(manager: Manager, handle: SurfaceHandle) {
  return isTaskProtected(manager, handle)
    ? ({ kind: "task-protected" } as const)
    : beginClose(manager, handle, "tab-close");
}

export async function beginClose(
  manager: Manager,
  handle: SurfaceHandle,
  reason: HostedCloseReason,
): Promise<SurfaceCloseResult> {
  const surface = requireCurrent(manager, handle);
  const { closeExecution, state } = surface;
  if (closeExecution?.hostedResult) return resolveClose(manager, handle, closeExecution.decision);
  if (!isRendererReady(surface)) throw new Error("Surface is not closeable");
  if (!isOrdinaryReady(state)) throw new Error("Surface is not in a closeable lifecycle state");
  return flushAndClose(manager, surface, state.lifecycle, reason);
}

async function flushAndClose(
  manager: Manager,
  surface: Surface,
  origin: ReadyLifecycle,
  reason: HostedCloseReason,
): Promise<SurfaceCloseResult> {
  const { editors } = manager;
  const superseded = cancelled(surface);
  const { identity } = superseded.snapshot;
  const attempt = reserve(surface, origin);
  emitHost(surface.host);
  try {
    const flush = await editors.flushHostedEditor(identity, reason === "tab-close" ? "close" : "quit");
    if (flush.kind === "crash-contained") {
      const crash = {
        kind: "failed-recoverable",
        recovery: flush.recovery,
        reason: "renderer crash during flush",
      } as const;
      await applyCloseResult(manager, surface, identity, crash, attempt);
      return crash;
    }
    if (surface.closeAttempt !== attempt) return superseded;
    const result =
      flush.kind === "blocked"
        ? { ...flush, handle: flushHandleOf(surface), cancellable: true }
        : await editors.beginClose(identity, reason);
    return (await applyCloseResult(manager, surface, identity, result, attempt)) ?? superseded;
  } catch (error) {
    if (surface.closeAttempt !== attempt) return superseded;
    restoreCloseOrigin(manager, surface);
    throw error;
  }
}

export async function resolveClose(
  manager: Manager,
  handle: SurfaceHandle,
  decision: CloseDecision | "cancel",
): Promise<SurfaceCloseResult> {
  const surface = requireCurrent(manager, handle);
  if (decision === "cancel") {
    await cancelClose(manager, handle);
    return cancelled(surface);
  }
  const execution: CloseExecution = surface.closeExecution ?? { decision };
  const { inFlight, result, hostedResult } = execution;
  if (execution.decision !== decision) throw new Error("The close decision has already been submitted");
  if (inFlight) return inFlight;
  const failure = result?.kind === "close-failed" ? result.failure : undefined;
  if (result && !failure?.retryable) return result;

  const { close, pendingClose } = requireClosePending(surface);
  if (pendingClose.kind === "blocked") throw new Error("A blocked close takes no decision");
  const superseded = cancelled(surface);
  const attempt = surface.closeAttempt;
  surface.closeExecution = execution;
  holdPending(surface, close, processingState(decision, failure));
  return track(execution, async () => {
    try {
      const answer = await (hostedResult ?? manager.editors.resolveClose(close, decision));
      return (await applyCloseResult(manager, surface, superseded.snapshot.identity, answer, attempt)) ?? superseded;
    } catch (error) {
      return fail(surface, close, failureOf(error, execution));
    }
  });
}

export async function continueClose(
  manager: Manager,
  handle: SurfaceHandle,
  action: "wait" | "cancel-operation",
): Promise<SurfaceCloseResult> {
  const surface = requireCurrent(manager, handle);
  const { close, pendingClose } = requireClosePending(surface);
  const attempt = surface.closeAttempt;
  if (!attempt || pendingClose.kind !== "blocked" || (action !== "wait" && !pendingClose.cancellable)) {
    throw new Error("Only a blocked close operation can be continued");
  }
  const superseded = cancelled(surface);
  if (close !== flushHandleOf(surface)) {
    const result = await manager.editors.continueClose(close, action);
    return (await applyCloseResult(manager, surface, superseded.snapshot.identity, result, attempt)) ?? superseded;
  }
  const { origin } = attempt;
  if (action === "wait") {
    return flushAndClose(manager, surface, origin, origin === "active-visible" ? "tab-close" : "window-close");
  }
  restoreCloseOrigin(manager, surface);
  return superseded;
}

export async function cancelClose(manager: Manager, handle: SurfaceHandle): Promise<SurfaceSnapshot> {
  const surface = requireCurrent(manager, handle);
  const { state, closeAttempt } = surface;
  const { hostedResult, inFlight, result } = surface.closeExecution ?? {};
  if (hostedResult || inFlight || (result?.kind === "close-failed" && !result.failure.canReturnToEditor)) {
    throw new Error("The close operation cannot safely return to the editor");
  }
  if (state.lifecycle === "close-pending" && state.close !== flushHandleOf(surface)) {
    await manager.editors.cancelClose(state.close);
  }
  if (closeAttempt && surface.closeAttempt === closeAttempt) restoreCloseOrigin(manager, surface);
  return snapshotOf(surface);
}

/** Tells a page that has lost a reply how a close stands. It starts nothing. */
export async function inspectClose(manager: Manager, handle: SurfaceHandle): Promise<SurfaceCloseResult> {
  const { state, closeExecution } = requireCurrent(manager, handle);
  const known = closeExecution?.inFlight ?? closeExecution?.result;
  if (known) return known;
  if (state.lifecycle === "disposed") return { kind: "closed", documentRetained: false };
  if (state.lifecycle === "close-pending") {
    const { pendingClose, close } = state;
    if (pendingClose.kind === "decision-required") return { ...pendingClose, handle: close, dirty: true };
    if (pendingClose.kind === "blocked") return { ...pendingClose, handle: close };
  }
  throw new Error("No confirmed close result is available");
}

/** Retries to release views whose documents have closed. */
export async function retryClosedSurfaces(manager: Manager): Promise<void> {
  for (const surface of [...manager.surfaces.values()]) {
    const execution = surface.closeExecution;
    if (manager.admission !== "accepting") return;
    if (execution?.hostedResult && execution.result?.kind === "close-failed") {
      await resolveClose(manager, handleOf(surface), execution.decision);
    }
  }
}

function requireClosePending({ state }: Surface) {
  if (state.lifecycle !== "close-pending") throw new Error("Surface has no pending close");
  return state;
}

/** The flush handle of a close that is still waiting for the editor's page, and that the editors' host doesn't know yet. */
function flushHandleOf({ id }: Surface): string {
  return `flush:${id}`;
}

function cancelled(surface: Surface) {
  return { kind: "cancelled", snapshot: editorSnapshotOf(surface) } as const;
}
