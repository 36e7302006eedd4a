/** Closes a hosted editor's document step by step, for a caller that asks the questions itself. */
import type { Cancelled, CloseStatus } from "../../../../pptx-runtime/workspace/index.ts";
import { deferred, ended, errorMessage } from "../../../../shared/index.ts";
import {
  type CloseDecision,
  type HostedEditorSnapshot,
  MAX_REASON_LENGTH,
  RECOVERY_COPY_CANCELLED,
  type RecoveryAction,
  type SurfaceRecoveryResult,
} from "../../../../shared/surfaces/index.ts";
import {
  type HostedCloseResult,
  type HostedEditorIdentity,
  type HostedFlushResult,
  hostedSnapshot,
} from "../../../editor-surface/index.ts";
import { saveWithoutAsking } from "../autosave/autosave.ts";
import { checkpointDuringQuestion } from "../autosave/checkpoints.ts";
import { explain } from "../dialogs/error-box.ts";
import { waitForBriefWork } from "../documents/brief-work.ts";
import { isAlreadyClosedAccess } from "../documents/close.ts";
import { needsAnswerToSave, saveForClose } from "../documents/save.ts";
import { saveRecoveryCopy } from "../documents/save-as.ts";
import { destroyEditor } from "../editors/release.ts";
import { flushEditor } from "../flush/flush.ts";
import type { SlidesHost } from "../state/host.ts";
import { type HostedClose, type HostedEditor, requireHosted } from "../state/hosted.ts";
import { logHost } from "../state/log.ts";
import { accessOf } from "../state/lookups.ts";
import { rebuildHostedEditor } from "./views.ts";

const WAIT_MS = 5000;

export async function flushHostedEditor(
  host: SlidesHost,
  identity: HostedEditorIdentity,
  reason: "close" | "quit",
): Promise<HostedFlushResult> {
  const hosted = requireHosted(host, identity);
  let result: HostedFlushResult = { kind: "flushed" };
  try {
    await flushEditor(host, hosted.editor, reason === "close" ? "view-close" : "quiesce");
    if (hosted.reclaiming) await saveWithoutAsking(host, hosted.editor);
  } catch (error) {
    logHost(`hosted renderer flush blocked: ${error}`, "WARN");
    result = { kind: "blocked", reason: "renderer-busy" };
  }
  await hosted.containing;
  return hosted.recovery === undefined ? result : { kind: "crash-contained", recovery: hosted.recovery };
}

export async function beginClose(host: SlidesHost, identity: HostedEditorIdentity): Promise<HostedCloseResult> {
  const hosted = requireHosted(host, identity);
  const { editor } = hosted;
  hosted.close ??= holdForClose(host, hosted);
  try {
    await host.reloads.waitForRunning(editor.id);
    requireHosted(host, identity);
    // The audience's window would keep the document open, and the person wouldn't be asked about its changes.
    await ended(host.presentations.end(editor.id));
    const access = accessOf(host, editor);
    if (access === undefined) return toHostedClose(host, hosted);
    const { workspace } = host;
    const status = await waitForBriefWork(await workspace.beginCloseAccess(access), workspace.continueAccessClose);
    return toHostedClose(host, hosted, status);
  } catch (error) {
    hosted.close?.end();
    throw error;
  }
}

function holdForClose(host: SlidesHost, hosted: HostedEditor): HostedClose {
  const release = host.reloads.hold(hosted.editor.id);
  const { promise, resolve } = deferred();
  const end = () => {
    hosted.close = undefined;
    release();
    resolve();
  };
  return { ended: promise, end, operations: [] };
}

export async function resolveClose(
  host: SlidesHost,
  handle: string,
  decision: CloseDecision | "cancel",
): Promise<HostedCloseResult> {
  const hosted = requireCloseOwner(host, handle);
  // If the editor is being reclaimed, the person isn't there to answer.
  if (decision !== "save" || hosted.reclaiming || !(await needsAnswerToSave(host, hosted.editor))) {
    return toHostedClose(host, hosted, await host.workspace.resolveAccessClose(handle, decision));
  }
  // An access that is being closed can't be saved under another name, so the close is cancelled first.
  const cancelled = await host.workspace.cancelAccessClose(handle);
  const isSaved = await saveForClose(host, hosted.editor);
  return isSaved ? beginClose(host, hosted.identity) : toHostedClose(host, hosted, cancelled);
}

export async function continueClose(
  host: SlidesHost,
  handle: string,
  action: "wait" | "cancel-operation",
): Promise<HostedCloseResult> {
  const hosted = requireCloseOwner(host, handle);
  const operationIds =
    hosted.close?.operations.filter((each) => each.cancellable).map((each) => each.operationId) ?? [];
  const status = await host.workspace.continueAccessClose(
    handle,
    action === "wait" ? { kind: "wait", timeoutMs: WAIT_MS } : { kind: "cancel-operations", operationIds },
  );
  return toHostedClose(host, hosted, status);
}

export async function cancelClose(host: SlidesHost, handle: string): Promise<HostedEditorSnapshot> {
  const hosted = requireCloseOwner(host, handle);
  await host.workspace.cancelAccessClose(handle);
  hosted.close?.end();
  return hostedSnapshot(hosted);
}

function requireCloseOwner(host: SlidesHost, handle: string): HostedEditor {
  const hosted = [...host.hosted.values()].find(({ close }) => close?.handle === handle);
  if (!hosted) throw new Error("Unknown or stale hosted close handle");
  return hosted;
}

/** The result of a close for the surface manager. Without a status, there was no document to close. */
function toHostedClose(host: SlidesHost, hosted: HostedEditor, status?: CloseStatus | Cancelled): HostedCloseResult {
  if (!status || !("handle" in status)) {
    if (status?.status !== "cancelled") host.reloads.discard(hosted.editor.id);
    hosted.close?.end();
    return status?.status === "cancelled"
      ? { kind: "cancelled", snapshot: hostedSnapshot(hosted) }
      : { kind: "closed", documentRetained: false };
  }
  const { handle } = status;
  const operations = status.status === "blocked" ? status.operations : [];
  hosted.close = { ...(hosted.close ?? holdForClose(host, hosted)), handle, operations };
  if (status.status !== "blocked") {
    if (!hosted.reclaiming) checkpointDuringQuestion(host);
    return { kind: "decision-required", handle, dirty: true };
  }
  const reason = operations.map(({ operationId }) => operationId).join(",") || "document-busy";
  const cancellable = operations.some((each) => each.cancellable);
  return { kind: "blocked", handle, reason: reason.slice(0, MAX_REASON_LENGTH), cancellable };
}

/** Destroys a hosted editor. With "recovery-retained", the unsaved work of a crashed editor stays in the recovery store. */
export async function destroyHostedEditor(
  host: SlidesHost,
  identity: HostedEditorIdentity,
  disposition: "closed" | "recovery-retained",
): Promise<void> {
  if (!host.hosted.has(identity.handle)) return;
  const hosted = requireHosted(host, identity);
  const access = accessOf(host, hosted.editor);
  try {
    if (access !== undefined) await closeWithoutAsking(host, access, disposition === "recovery-retained");
  } catch (error) {
    if (!isAlreadyClosedAccess(error)) throw error;
  }
  // The editor may have got another page by a rebuild meanwhile.
  destroyEditor(host, hosted.editor);
}

async function closeWithoutAsking({ workspace }: SlidesHost, access: string, retainsRecovery: boolean): Promise<void> {
  const status = await workspace.beginCloseAccess(access, "surface-destroy");
  if (status.status === "closed") return;
  try {
    if (status.status === "blocked") throw new Error("Active operations still block hosted editor destruction");
    if (!retainsRecovery) throw new Error("Dirty hosted editor destruction requires an explicit close decision");
    await workspace.retainCrashRecoveryAndCloseAccess(status.handle);
  } catch (error) {
    // If the close weren't cancelled, a crashed editor could be neither rebuilt nor saved.
    await ended(workspace.cancelAccessClose(status.handle));
    throw error;
  }
}

export async function recover(
  host: SlidesHost,
  recovery: string,
  action: RecoveryAction,
): Promise<SurfaceRecoveryResult> {
  const hosted = [...host.hosted.values()].find((each) => each.recovery === recovery);
  if (!hosted) return { kind: "failed", reason: "Unknown recovery handle" };
  if (action === "rebuild-view") return { kind: "rebuilt", snapshot: await rebuildHostedEditor(host, hosted) };
  if (action === "save-recovery-copy") {
    // If this fails, the page shows the reason.
    const saving = saveRecoveryCopy(host, hosted.editor, `Recovered-${hosted.display.title}`).catch((cause) => {
      throw new Error(explain(cause), { cause });
    });
    return (await saving) ? { kind: "recovery-copy-saved" } : { kind: "failed", reason: RECOVERY_COPY_CANCELLED };
  }
  try {
    await destroyHostedEditor(host, hosted.identity, "recovery-retained");
    return { kind: "closed-with-recovery" };
  } catch (error) {
    return { kind: "failed", reason: errorMessage(error).slice(0, MAX_REASON_LENGTH) };
  }
}
