/**
 * Edits masters and layouts. While a view shows them, only that view may change the document. Its edits are ordinary
 * batches whose ops target a part and which name the view as their `masterViewToken`.
 */
import { listMasterParts, type MasterPartInfo } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { DocumentState } from "../../persistence/index.ts";
import { draftOf } from "../editing/drafts.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import { publish } from "../events/publishing.ts";
import type { WorkspaceRenderSlide } from "../rendering/render-cache.ts";
import { cachedSlides, slideRenderer } from "../rendering/render-slide.ts";
import { assertExpectedRevision, assertFitWidth, assertWritableOperation } from "../session/admission.ts";
import { readablePart } from "../session/document-state.ts";
import type { DocumentSession, MasterEditLease, View } from "../session/records.ts";
import { documentOf, requireAccess, requireOwnedView, type Workspace } from "../session/workspace.ts";

export interface MasterItem extends MasterPartInfo {
  readonly slide: WorkspaceRenderSlide;
}

/**
 * Gives a view the masters to edit. Null, and no lease, for a deck without masters. Entering again renders anew and
 * keeps the active part.
 */
export async function enterMaster(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
  fitWidthPx: number,
  expectedRevision: number,
): Promise<{ items: MasterItem[] } | null> {
  assertFitWidth(fitWidthPx);
  return workspace.mutex.run(() => {
    const view = requireOwnedView(workspace, accessToken, viewToken);
    const access = requireAccess(workspace, accessToken);
    const { document } = access;
    assertWritableOperation(workspace, access, viewToken);
    if (access.actor.kind !== "human") throw invalidRequest("Only a human View can edit masters");
    assertExpectedRevision(document, expectedRevision);

    view.fitWidthPx = fitWidthPx;
    const items = listMasterParts(document.state.opened.archive).flatMap((part) => {
      const slide = renderPart(workspace, view, part.partPath);
      return slide ? { ...part, slide } : [];
    });
    const [first] = items;
    if (!first) return null;
    const grants = new Set(items.map(({ partPath }) => partPath));
    const activePartPath = document.masterEditLease?.activePartPath ?? first.partPath;
    document.masterEditLease = { actorToken: accessToken, viewToken, grants, activePartPath };
    return { items };
  });
}

export function openMaster(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
  partPath: string,
): Promise<WorkspaceRenderSlide | null> {
  return workspace.mutex.run(() => {
    const { view, lease } = requireLease(workspace, accessToken, viewToken);
    if (!lease.grants.has(partPath)) throw invalidRequest("The requested master part was not granted to this View");
    const slide = renderPart(workspace, view, partPath);
    if (slide) lease.activePartPath = partPath;
    return slide;
  });
}

/** Ends master editing. Returns the deck's slides under the edited masters, and makes every view draw them again. */
export function closeMaster(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
): Promise<WorkspaceRenderSlide[]> {
  return workspace.mutex.run(() => {
    const { document, fitWidthPx } = requireOwnedView(workspace, accessToken, viewToken);
    document.renderCache.clear();
    const slides = cachedSlides(workspace, document, fitWidthPx);
    if (document.masterEditLease?.viewToken === viewToken) releaseMasterLease(document);
    publish(document, { kind: "document-changed", payload: { fullSync: true, reason: "master-close" } });
    return slides;
  });
}

export function activeMasterPart(workspace: Workspace, accessToken: string, viewToken: string): string {
  return requireLease(workspace, accessToken, viewToken).lease.activePartPath;
}

export function renderActiveMaster(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
): WorkspaceRenderSlide | null {
  const { view, lease } = requireLease(workspace, accessToken, viewToken);
  return renderPart(workspace, view, lease.activePartPath);
}

/** The active part as it would be after the op; null when the op doesn't apply. */
export function previewActiveMaster(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
  op: OpRecord,
): WorkspaceRenderSlide | null {
  const { view, lease } = requireLease(workspace, accessToken, viewToken);
  const { draft } = draftOf(view.document.state, { ops: [op] });
  return draft ? renderPart(workspace, view, lease.activePartPath, draft) : null;
}

export function hasActiveMasterEdit(workspace: Workspace, accessToken: string): boolean {
  return documentOf(workspace, accessToken).masterEditLease !== undefined;
}

/** Releases the masters. Called under the mutex. */
export function releaseMasterLease(document: DocumentSession): void {
  const view = document.masterEditLease && document.views.get(document.masterEditLease.viewToken);
  delete view?.gesture;
  delete document.masterEditLease;
}

function requireLease(
  workspace: Workspace,
  accessToken: string,
  viewToken: string,
): { view: View; lease: MasterEditLease } {
  const view = requireOwnedView(workspace, accessToken, viewToken);
  const lease = view.document.masterEditLease;
  if (lease?.viewToken === viewToken) return { view, lease };
  throw new SlidesWorkspaceError("MASTER_EDIT_ACTIVE", "The View does not own the document master edit lease");
}

/**
 * Renders a part. Elements get new ids at every parse, and the page refers to them by the ids that it was shown. So the
 * state remembers the rendered record, and the next op edits a copy of it.
 */
function renderPart(
  workspace: Workspace,
  { document, fitWidthPx }: View,
  partPath: string,
  { opened, parsedParts }: DocumentState = document.state,
): WorkspaceRenderSlide | null {
  const part = parsedParts.get(partPath) ?? readablePart(opened.archive, partPath);
  if (!part) return null;
  parsedParts.set(partPath, part);
  return slideRenderer(workspace, fitWidthPx, document.documentId)(opened, part);
}
