/**
 * Closes the editors of presentations. The page only requests this and forwards the person's decisions. The main
 * process closes the editor.
 */
import { AsyncMutex, ended, pause } from "../../../shared/index.ts";
import type {
  PptxCloseDialogAction,
  PptxCloseDialogState,
  SurfaceCloseResult,
  SurfaceHandle,
} from "../../../shared/surfaces/index.ts";
import { control, findSurface, refreshSurfaces } from "./surface-control.ts";

/**
 * The time for which a close is tried before the person is asked. It is shorter than a single wait of the main process,
 * so that the question follows after the first wait.
 */
const CLOSE_DEADLINE_MS = 4000;
const MAX_ITERATIONS = 30;
const RETRY_PAUSE_MS = 100;
const MAX_DIALOG_CRASHES = 2;
const TASK_CHECK_MS = 500;

/**
 * The reason for a close. With "replacement", a surface that is used by a task stays open, and the outcome is
 * "task-protected".
 */
type CloseReason = "replacement" | "tab-close";
type CloseOutcome = "closed" | "task-protected" | "cancelled" | "retained";

/** The ids of the surfaces that this page is currently closing. */
export const closing = new Set<string>();

/** Makes closes wait for each other, since all surfaces share one dialog. */
const dialogTurn = new AsyncMutex();

/** Requests a close, and waits for a while if something blocks it. Never throws. */
async function closePptSurface(surface: SurfaceHandle, reason: CloseReason) {
  const deadline = Date.now() + CLOSE_DEADLINE_MS;
  let isBlocked = false;
  for (let iteration = 0; iteration < MAX_ITERATIONS && Date.now() < deadline; iteration++) {
    const request: Promise<{ readonly kind: SurfaceCloseResult["kind"] | "task-protected" }> = isBlocked
      ? control({ kind: "continue-close", surface, action: "wait" })
      : control({ kind: "begin-close", surface, reason });
    const kind = (await request.catch(() => undefined))?.kind;
    if (kind === "closed" || kind === "task-protected" || kind === "decision-required") return kind;
    isBlocked = kind === "blocked";
    // The task may run for minutes. The person is asked what to do, instead of waiting any longer.
    if (isBlocked && reason === "tab-close") break;
    if (!isBlocked) await pause(RETRY_PAUSE_MS);
  }
  return "retained";
}

/** Returns null if the dialog was closed without an answer. */
function showCloseDialog(requestId: string, state: PptxCloseDialogState) {
  const { className, dataset } = document.documentElement;
  const dialog = { requestId, state, themeClass: className, theme: dataset.uiTheme ?? "" };
  return control({ kind: "show-close-dialog", dialog });
}

function carryOut(surface: SurfaceHandle, state: PptxCloseDialogState, action: PptxCloseDialogAction) {
  if (action === "wait" || action === "cancel-operation") return control({ kind: "continue-close", surface, action });
  const decision = action === "retry" && state.kind === "close-failed" ? state.failure.decision : action;
  return decision === "save" || decision === "discard" || decision === "cancel"
    ? control({ kind: "resolve-close", surface, decision })
    : control({ kind: "inspect-close", surface });
}

/**
 * Tells whether a close has failed permanently: the person can't return to the editor, and the remaining options may
 * not help either.
 */
export function hasFailedPermanently(state: PptxCloseDialogState): boolean {
  return state.kind === "close-failed" && !state.failure.canReturnToEditor;
}

async function askUntilDecided(surface: SurfaceHandle, first: PptxCloseDialogState): Promise<CloseOutcome> {
  let [state, requestId, crashes] = [first, "", 0];
  try {
    for (;;) {
      let action: PptxCloseDialogAction | null = "inspect";
      if (state.kind !== "processing") {
        requestId = crypto.randomUUID();
        // If the dialog's page crashes, the dialog is shown again. After several crashes, this counts as "cancel".
        action = await showCloseDialog(requestId, state).catch(() =>
          ++crashes > MAX_DIALOG_CRASHES ? "cancel" : "inspect",
        );
      }
      if (!action) return "retained";
      const result = await carryOut(surface, state, action);
      if (result.kind === "closed" || result.kind === "cancelled") return result.kind;
      if (result.kind === "failed-recoverable") return "retained";
      if (result.kind === "decision-required") state = { kind: result.kind };
      else if (result.kind === "blocked") {
        state = { kind: result.kind, reason: result.reason, cancellable: result.cancellable };
      } else {
        // Asking again would be useless, and the dialog covers the whole window.
        if (hasFailedPermanently(state) && hasFailedPermanently(result)) return "retained";
        state = result;
      }
    }
  } finally {
    if (requestId) await ended(control({ kind: "hide-close-dialog", requestId }));
  }
}

/** Asks the person about a close that is waiting for a decision. It may have begun before the page was loaded. */
async function askIfPending(surface: SurfaceHandle): Promise<CloseOutcome> {
  return dialogTurn.run(async () => {
    await refreshSurfaces();
    const pending = findSurface(surface.surfaceId)?.pendingClose;
    return pending ? askUntilDecided(surface, pending) : "retained";
  });
}

async function seeThrough({ surfaceId }: SurfaceHandle, close: () => Promise<CloseOutcome>): Promise<CloseOutcome> {
  if (closing.has(surfaceId)) return "retained";
  closing.add(surfaceId);
  try {
    return await close();
  } finally {
    await ended(refreshSurfaces());
    closing.delete(surfaceId);
  }
}

export function resolvePptSurfaceClose(surface: SurfaceHandle, reason: CloseReason): Promise<CloseOutcome> {
  return seeThrough(surface, async () => {
    const outcome = await closePptSurface(surface, reason);
    return outcome === "closed" || outcome === "task-protected" ? outcome : askIfPending(surface);
  });
}

export function resumePendingClose(surface: SurfaceHandle): Promise<CloseOutcome> {
  return seeThrough(surface, () => askIfPending(surface));
}

/**
 * Asks in the visible editor whether to close it during a task. If the task ends meanwhile, nothing prevents the close
 * any more, which counts as a yes.
 */
export function confirmClosingDuringTask(surface: SurfaceHandle): Promise<boolean> {
  return dialogTurn.run(async () => {
    const requestId = crypto.randomUUID();
    let hasEnded = false;
    const watch = setInterval(async () => {
      hasEnded ||= !(await control({ kind: "is-task-protected", surface }).catch(() => true));
      if (hasEnded) await ended(control({ kind: "hide-close-dialog", requestId }));
    }, TASK_CHECK_MS);
    try {
      const action = await showCloseDialog(requestId, { kind: "task-close-confirm" });
      return action ? action === "confirm" : hasEnded;
    } finally {
      clearInterval(watch);
    }
  });
}
