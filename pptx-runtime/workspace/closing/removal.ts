/** Removes accesses and documents from the workspace's tables. All functions here are called under the mutex. */
import type { Access, DocumentSession } from "../session/records.ts";
import type { Workspace } from "../session/workspace.ts";
import { removeView } from "../views/views.ts";

/** Removes an access and cancels its run, which nobody could end any more and which would hold the document for good. */
export function removeAccess(workspace: Workspace, { token, document, closeHandle, operations }: Access): void {
  for (const { abort } of operations.values()) abort?.abort();
  for (const view of document.views.values()) if (view.actorToken === token) removeView(workspace, view);
  if (closeHandle) workspace.closeReservations.delete(closeHandle);
  workspace.accesses.delete(token);
  document.actors.delete(token);
}

/** Removes a document. The caller releases the lock of its file. */
export function removeDocument(workspace: Workspace, document: DocumentSession): void {
  const { documentId } = document;
  for (const access of document.actors.values()) removeAccess(workspace, access);
  document.admission = "closed";
  document.renderCache.clear();
  document.aiSnapshots.clear();
  workspace.documents.delete(document.identity.key);
  workspace.documentsById.delete(documentId);
  workspace.durability.unregister(documentId);
  workspace.settings.renderResources?.releaseDocumentFonts?.(documentId, workspace.documents.size === 0);
}
