/**
 * Handles crashed pages. Their access can't change anything until the person has decided to continue with a new page,
 * to save a copy under another name, or to close. The document, its history and its other accesses aren't affected.
 */
import type { SaveAsTarget } from "../../../machine/index.ts";
import { cancelCompoundsOf } from "../editing/runs.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import { type SaveOptions, saveCaptured } from "../saving/save.ts";
import { type SaveToTarget, withSaveAsTarget } from "../saving/save-as.ts";
import { captureSave, type SaveStatus } from "../saving/status.ts";
import { assertFitWidth, assertPermission, assertWorkspaceAccepting } from "../session/admission.ts";
import { newId, runWrite } from "../session/operations.ts";
import type { Access } from "../session/records.ts";
import { requireAccess, type Workspace } from "../session/workspace.ts";
import { cancelRendererFlushForView } from "./renderer-flush.ts";
import { type AttachViewRequest, addView, removeView } from "./views.ts";

export async function containRendererCrash(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
): Promise<void> {
  const contained = await workspace.mutex.run(() => {
    const access = requireAccess(workspace, accessToken);
    const view = workspace.views.get(viewToken);
    if (view?.actorToken !== accessToken) {
      throw new SlidesWorkspaceError("VIEW_NOT_FOUND", "The crashed view is not active");
    }
    cancelRendererFlushForView(workspace, view, "The renderer crashed during flush");
    removeView(workspace, view);
    if (access.state === "active") access.state = "crash-contained";
    return access;
  });
  await cancelCompoundsOf(workspace, contained);
}

export async function reattachCrashContainedView(
  workspace: Workspace,
  accessToken: string,
  request: AttachViewRequest,
): Promise<{ viewToken: string }> {
  assertFitWidth(request.fitWidthPx);
  return workspace.mutex.run(() => {
    assertWorkspaceAccepting(workspace);
    const access = requireAccess(workspace, accessToken);
    if (access.state !== "crash-contained") {
      throw invalidRequest("Only crash-contained access can be manually reattached");
    }
    assertPermission(access.actor, "manage-views");
    access.state = "active";
    return { viewToken: addView(workspace, access, request) };
  });
}

/**
 * Saves the document of a crashed page to another file. The caller hands over the target's lease, and never releases it
 * itself, even after a failure. The access still can't change anything.
 */
export function saveCrashRecoveryAs(
  workspace: Workspace,
  accessToken: string,
  target: SaveAsTarget,
): Promise<SaveStatus> {
  const saveCopy = (saveToTarget: SaveToTarget) =>
    runWrite(workspace, accessToken, {
      operationId: newId("crash-recovery-save-as"),
      admit: assertMaySaveRecoveryCopy,
      run({ document }) {
        const captured = captureSave(document, document.mutationOwner);
        return workspace.saveQueue.run(document.documentId, () => saveToTarget(captured));
      },
    });
  return withSaveAsTarget(workspace, target, saveCopy, "Crash recovery Save As target ownership release failed");
}

/**
 * Saves the document of a crashed page to its own file, if the person closes it. The access still can't change
 * anything.
 */
export function saveCrashRecovery(
  workspace: Workspace,
  accessToken: string,
  options: SaveOptions,
): Promise<SaveStatus> {
  return runWrite(workspace, accessToken, {
    operationId: newId("crash-recovery-save"),
    admit: assertMaySaveRecoveryCopy,
    run: ({ document, actor }) =>
      saveCaptured(workspace, captureSave(document, document.mutationOwner), actor.actorId, options),
  });
}

function assertMaySaveRecoveryCopy({ state, actor }: Access): void {
  if (state !== "crash-contained" || !actor.permissions.has("save")) {
    throw invalidRequest("Only crash-contained save-capable access may save a recovery copy");
  }
}
