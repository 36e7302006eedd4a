/**
 * Prepares all documents for a quit, a restart or an update: pages send their edits, the workspace is frozen, running
 * work ends, and unsaved changes are saved or discarded. The questions are asked by the caller. Any failure refuses the
 * quit.
 */
import type { QuiesceDecision, QuiesceStatus } from "../../../../pptx-runtime/workspace/index.ts";
import { ended, errorMessage } from "../../../../shared/index.ts";
import { checkpointDuringQuestion } from "../autosave/checkpoints.ts";
import { showError } from "../dialogs/error-box.ts";
import { waitForBriefWork } from "../documents/brief-work.ts";
import { needsAnswerToSave, saveForClose } from "../documents/save.ts";
import { flushEditor } from "../flush/flush.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logProtocol } from "../state/log.ts";
import { editorsOfDocument, frontWindow, writingEditors } from "../state/lookups.ts";
import {
  ALREADY_DISPOSED,
  type LifecycleAction,
  type LifecycleIntent,
  NOTHING_TO_CLOSE,
  type SlidesLifecycleResult,
} from "./records.ts";

export async function beginLifecycle(host: SlidesHost, intent: LifecycleIntent): Promise<SlidesLifecycleResult> {
  if (host.phase === "disposed") return NOTHING_TO_CLOSE;
  logProtocol(`beginning native lifecycle intent=${intent}`);
  // If a shutdown has passed the point of no return, this throws, and nothing is undone.
  host.ai.service.beginQuiesce();
  host.releaseReloads ??= host.reloads.hold();
  try {
    await bringEditorsToRest(host, intent);
    const { workspace } = host;
    const result = await track(host, waitForBriefWork(await workspace.beginQuiesce(), workspace.continueQuiesce));
    if (result.status !== "ready") checkpointDuringQuestion(host);
    return result;
  } catch (error) {
    undoAttempt(host);
    throw error;
  }
}

export async function continueLifecycle(
  host: SlidesHost,
  handle: string,
  action: LifecycleAction,
): Promise<SlidesLifecycleResult> {
  const current = requireCurrent(host, handle);
  if (current.status === "decision-required") {
    throw new Error("Lifecycle decision must be resolved before it can continue");
  }
  if (current.status === "blocked") return track(host, host.workspace.continueQuiesce(handle, action));
  await host.ai.service.continueQuiesce(action);
  return combinedLifecycleResult(host, requireCurrent(host, handle));
}

export async function resolveLifecycle(
  host: SlidesHost,
  handle: string,
  decisions: readonly QuiesceDecision[],
): Promise<SlidesLifecycleResult> {
  requireCurrent(host, handle);
  const asking: Editor[] = [];
  for (const { documentId, decision } of decisions) {
    const [editor] = decision === "save" ? editorsOfDocument(host, documentId) : [];
    if (editor && (await needsAnswerToSave(host, editor))) asking.push(editor);
  }
  try {
    const result =
      asking.length === 0
        ? await track(host, host.workspace.resolveQuiesce(handle, decisions))
        : await resolveWithAnswers(host, handle, decisions, asking);
    if (result.status === "cancelled") undoAttempt(host);
    return result;
  } catch (error) {
    const heldHandle = host.quiesce?.handle ?? handle;
    await failLifecycle(host, error);
    return { status: "failed", handle: heldHandle, reason: errorMessage(error) };
  }
}

export async function cancelLifecycle(host: SlidesHost, handle: string): Promise<void> {
  if (host.phase === "disposed" || handle === ALREADY_DISPOSED) return;
  await host.workspace.cancelQuiesce(handle);
  undoAttempt(host);
}

/** Undoes everything that an attempt has done so far, and tells the person why it has failed. */
export async function failLifecycle(host: SlidesHost, error: unknown): Promise<void> {
  if (host.quiesce) await ended(host.workspace.cancelQuiesce(host.quiesce.handle));
  undoAttempt(host);
  await showQuitError(host, error);
}

/** Undoes everything that an attempt has done, except for freezing the workspace. */
export function undoAttempt(host: SlidesHost): void {
  if (host.ai.service.isQuiescing) host.ai.service.cancelQuiesce();
  host.releaseReloads?.();
  host.releaseReloads = undefined;
  host.quiesce = undefined;
}

async function bringEditorsToRest(host: SlidesHost, intent: LifecycleIntent): Promise<void> {
  await host.reloads.waitForRunning();
  const failures = await settleQuiesceGroups({
    presenter: () => writingEditors(host).map(({ id }) => host.presentations.end(id)),
    editor: () => writingEditors(host).map((editor) => flushEditor(host, editor, "quiesce")),
  });
  // During a shutdown of the system, nobody is asked, and the process may be killed at any moment.
  if (intent === "os-shutdown") await ended(host.workspace.checkpointAllDocuments());
  if (failures.length === 0) return;
  const message = failures.join("；");
  logProtocol(`renderer flush before quiesce failed closed: ${message}`, "ERROR");
  await showQuitError(host, `演示文稿未能安全收尾：${message}。请重试，若仍失败请重启应用。`);
  throw new Error(message);
}

/**
 * Runs the groups one after another. A failure doesn't stop the rest, so every editor is flushed and every reason is
 * logged.
 */
async function settleQuiesceGroups(groups: Record<string, () => Promise<unknown>[]>): Promise<string[]> {
  const failures: string[] = [];
  for (const [name, start] of Object.entries(groups)) {
    for (const [index, outcome] of (await Promise.allSettled(start())).entries()) {
      if (outcome.status === "fulfilled") continue;
      logProtocol(`quiesce ${name}[${index}] failed: ${errorMessage(outcome.reason)}`, "ERROR");
      failures.push(`${name}[${index}]: ${errorMessage(outcome.reason)}`);
    }
  }
  return failures;
}

/**
 * Carries out the person's decisions. A frozen workspace can't save under another name, so it is unfrozen for that, and
 * then frozen again under a new handle.
 */
async function resolveWithAnswers(
  host: SlidesHost,
  handle: string,
  decisions: readonly QuiesceDecision[],
  asking: readonly Editor[],
): Promise<SlidesLifecycleResult> {
  await host.workspace.cancelQuiesce(handle);
  host.quiesce = undefined;
  for (const editor of asking) {
    if (!(await saveForClose(host, editor))) return { status: "cancelled", handle };
  }
  // While the questions were open, the person could edit in other windows.
  await Promise.all(writingEditors(host).map((editor) => flushEditor(host, editor, "quiesce")));
  const again = await track(host, host.workspace.beginQuiesce());
  if (again.status !== "decision-required") return again;
  const standing = decisions.filter(({ documentId }) => again.dirtyDocumentIds.includes(documentId));
  if (standing.length < again.dirtyDocumentIds.length) return again;
  return track(host, host.workspace.resolveQuiesce(again.handle, standing));
}

async function track(host: SlidesHost, step: Promise<QuiesceStatus>): Promise<QuiesceStatus> {
  host.quiesce = await step;
  return combinedLifecycleResult(host, host.quiesce);
}

/** Combines the states of the workspace and the AI service, whose running work also has to end. */
function combinedLifecycleResult({ ai }: SlidesHost, workspace: QuiesceStatus): QuiesceStatus {
  const operations = ai.service.activeQuiesceOperations();
  if (workspace.status !== "ready" || operations.length === 0) return workspace;
  return { status: "blocked", handle: workspace.handle, operations };
}

function requireCurrent({ quiesce }: SlidesHost, handle: string): QuiesceStatus {
  if (quiesce?.handle !== handle) throw new Error("Stale native lifecycle handle");
  return quiesce;
}

function showQuitError(host: SlidesHost, error: unknown): Promise<void> {
  return showError(host, "无法安全退出", error, frontWindow(host));
}
