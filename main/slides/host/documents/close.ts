/** Closes an editor's document, with questions about unsaved changes and about work that is still running. */
import type { SwitchHooks } from "../../../../pptx-runtime/mcp/index.ts";
import type { Cancelled, CloseStatus } from "../../../../pptx-runtime/workspace/index.ts";
import { ended, errorCode } from "../../../../shared/index.ts";
import { assertUnchangedByOthers } from "../autosave/autosave.ts";
import { checkpointDuringQuestion } from "../autosave/checkpoints.ts";
import { showError } from "../dialogs/error-box.ts";
import { ask, busyQuestion, UNSAVED_AT_CLOSE } from "../dialogs/questions.ts";
import { flushEditor } from "../flush/flush.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { accessOf, metricsOf } from "../state/lookups.ts";
import { waitForBriefWork } from "./brief-work.ts";
import { needsAnswerToSave, saveForClose } from "./save.ts";

export type CloseReason = "window-closed" | "window-create-failed" | "document-switch" | "renderer-crashed";

type Agent = Pick<SwitchHooks, "enterCommit">;
type OpenClose = Extract<CloseStatus, { handle: string }>;

/**
 * Closes the document. Returns true if the editor has no open access any more; the caller then decides what happens to
 * the editor. Returns false if the person has cancelled or has been told of a failure, or if another close of this
 * editor is running. For an `agent`, nothing is asked: changes are saved, and a failure is thrown.
 */
export async function closeEditorAccess(
  host: SlidesHost,
  editor: Editor,
  reason: CloseReason,
  agent?: Agent,
): Promise<boolean> {
  if (editor.closing || editor.hosted?.close) return false;
  editor.closing = host.reloads.runBlocking(editor.id, () => flushAndClose(host, editor, reason, agent));
  try {
    return await editor.closing;
  } finally {
    editor.closing = undefined;
  }
}

export function isAlreadyClosedAccess(error: unknown): boolean {
  return errorCode(error) === "ACCESS_NOT_FOUND";
}

async function flushAndClose(host: SlidesHost, editor: Editor, reason: CloseReason, agent?: Agent): Promise<boolean> {
  const access = accessOf(host, editor);
  if (access === undefined) return true;
  // The audience's window would keep the document open, and the person wouldn't be asked about its changes.
  await ended(host.presentations.end(editor.id));
  try {
    await flushEditor(host, editor, reason === "document-switch" ? "document-switch" : "view-close");
  } catch (error) {
    // If the page has crashed or doesn't respond, the recovery dialog reports that.
    if (!editor.crashHandling) await showError(host, "无法提交正在编辑的内容", error, editor.window);
    return false;
  }

  let status: CloseStatus | Cancelled | undefined;
  try {
    // Throws if the agent has been stopped meanwhile. The document stays open then.
    agent?.enterCommit();
    status = await beginClose(host, access, reason);
    while ("handle" in status)
      status = await (agent ? saveWithoutAsking(host, editor, status) : decide(host, editor, access, status));
    return status.status === "closed";
  } catch (error) {
    if (isAlreadyClosedAccess(error)) return true;
    // The document becomes editable again before the person is told of the problem.
    if (status && "handle" in status) await ended(host.workspace.cancelAccessClose(status.handle));
    if (agent) throw error;
    await showError(host, editor.hosted ? "无法切换演示文稿" : "无法关闭演示文稿", error, editor.window);
    return false;
  }
}

async function beginClose(
  { workspace }: SlidesHost,
  access: string,
  reason?: Parameters<typeof workspace.beginCloseAccess>[1],
): Promise<CloseStatus | Cancelled> {
  return waitForBriefWork(await workspace.beginCloseAccess(access, reason), workspace.continueAccessClose);
}

async function saveWithoutAsking(host: SlidesHost, editor: Editor, open: OpenClose): Promise<CloseStatus | Cancelled> {
  if (open.status === "blocked")
    throw new Error("The previous document is busy; finish its operation before switching");
  if (editor.file.untitled) throw new Error("Save the unnamed document before switching files");
  const documentId = metricsOf(host, editor)?.documentId;
  try {
    if (documentId !== undefined) await assertUnchangedByOthers(host, documentId);
  } catch (error) {
    if (errorCode(error) !== "EXTERNAL_MODIFICATION") throw error;
    throw new Error(
      "Another program has changed or removed the previous document's file; ask the user to save it before switching",
    );
  }
  return host.workspace.resolveAccessClose(open.handle, "save");
}

async function decide(
  host: SlidesHost,
  editor: Editor,
  access: string,
  open: OpenClose,
): Promise<CloseStatus | Cancelled> {
  const { workspace } = host;
  const { handle } = open;
  if (open.status === "blocked") {
    const action = await ask(host, busyQuestion("close", open.operations), editor.window);
    return action === "cancel" ? workspace.cancelAccessClose(handle) : workspace.continueAccessClose(handle, action);
  }
  checkpointDuringQuestion(host);
  const decision = await ask(host, UNSAVED_AT_CLOSE, editor.window);
  if (decision !== "save" || !(await needsAnswerToSave(host, editor)))
    return workspace.resolveAccessClose(handle, decision);
  // An access that is being closed can't be saved under another name, so the close is cancelled first.
  const cancelled = await workspace.cancelAccessClose(handle);
  return (await saveForClose(host, editor)) ? beginClose(host, access) : cancelled;
}
