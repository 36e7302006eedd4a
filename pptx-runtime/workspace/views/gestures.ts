/**
 * Shows previews while an element is being dragged, by applying the op to temporary copies. The op is committed once at
 * the end.
 */
import { type OpRecord, targetOf } from "../../ops/index.ts";
import { draftOf } from "../editing/drafts.ts";
import { mutate } from "../editing/mutations.ts";
import type { ShownDeck } from "../editing/shown-deck.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import type { WorkspaceRenderSlide } from "../rendering/render-cache.ts";
import { slideAt, slideRenderer } from "../rendering/render-slide.ts";
import type { MutationReceipt } from "../scheduler/records.ts";
import { assertCurrentRevision } from "../session/admission.ts";
import { newId } from "../session/operations.ts";
import type { Gesture, View } from "../session/records.ts";
import { requireView, type Workspace } from "../session/workspace.ts";

const NO_GESTURE = "The view has no active gesture";

/** Begins a gesture, which replaces the view's last one. Whether the actor may write is only checked at the commit. */
export function beginGesture(
  workspace: Workspace,
  viewToken: string,
  expectedRevision: number,
  preview: OpRecord,
  gestureId = newId("gesture"),
): Promise<void> {
  return workspace.mutex.run(() => {
    const view = requireView(workspace, viewToken);
    assertCurrentRevision(view.document, expectedRevision);
    view.gesture = { gestureId, expectedRevision, preview: structuredClone(preview) };
  });
}

export function updateGesture(workspace: Workspace, viewToken: string, preview: OpRecord): Promise<void> {
  return workspace.mutex.run(() => {
    requireGesture(requireView(workspace, viewToken)).preview = structuredClone(preview);
  });
}

export function inspectGesture(workspace: Workspace, viewToken: string): OpRecord | undefined {
  return structuredClone(requireView(workspace, viewToken).gesture?.preview);
}

/** Renders the slide with the op applied. Null unless the op names its slide by index and applies. */
export function renderGesturePreview(
  workspace: Workspace,
  viewToken: string,
  op: OpRecord,
): WorkspaceRenderSlide | null {
  const view = workspace.views.get(viewToken);
  if (!view?.gesture) throw new SlidesWorkspaceError("VIEW_NOT_FOUND", NO_GESTURE);
  const index = targetOf(op).slide;
  if (typeof index !== "number") return null;
  const { document, fitWidthPx } = view;
  const opened = draftOf(document.state, { ops: [op] }).draft?.opened;
  const slide = opened && slideAt(opened, index);
  return slide ? slideRenderer(workspace, fitWidthPx, document.documentId)(opened, slide, index + 1) : null;
}

/**
 * Applies the op at the revision at which the gesture began, or if the page tells what it shows, to what was meant
 * there. The gesture ends whether that succeeds or not.
 */
export async function commitGesture(
  workspace: Workspace,
  viewToken: string,
  command: OpRecord,
  gestureId?: string,
  shown?: ShownDeck,
): Promise<MutationReceipt> {
  const { view, gesture } = await workspace.mutex.run(() => {
    const view = requireView(workspace, viewToken);
    const gesture = requireGesture(view);
    assertGestureIdentity(view, gestureId);
    return { view, gesture };
  });
  try {
    const expectedRevision = shown ? () => view.document.revision : gesture.expectedRevision;
    return await mutate(workspace, view.actorToken, { expectedRevision, shown, command });
  } finally {
    // The next drag may have begun while this one waited for its turn.
    await workspace.mutex.run(() => view.gesture?.gestureId === gesture.gestureId && delete view.gesture);
  }
}

export function cancelGesture(workspace: Workspace, viewToken: string, gestureId?: string): Promise<void> {
  return workspace.mutex.run(() => {
    const view = requireView(workspace, viewToken);
    assertGestureIdentity(view, gestureId);
    delete view.gesture;
  });
}

function requireGesture({ gesture }: View): Gesture {
  if (!gesture) throw invalidRequest(NO_GESTURE);
  return gesture;
}

function assertGestureIdentity({ gesture }: View, gestureId: string | undefined): void {
  if (gestureId !== undefined && gestureId !== gesture?.gestureId) {
    throw invalidRequest("The gesture identity is invalid or stale");
  }
}
