/** Returns information about the workspace itself to the host. */
import type { FontRegistryStats } from "../../host-services/index.ts";
import type { RenderCacheUsage } from "../rendering/render-cache.ts";
import type { HistoryUsage } from "../scheduler/history.ts";
import { requireAccess, saveOwnerOf, type Workspace } from "./workspace.ts";

export interface DocumentMemory extends HistoryUsage, RenderCacheUsage {
  readonly documentId: string;
  readonly aiSnapshotCount: number;
  readonly aiSnapshotBytes: number;
  readonly fontRegistry: FontRegistryStats;
  /** The agents that are bound to the document. */
  readonly bindingCount: number;
}

export function inspect({ documents, accesses, views, pending }: Workspace) {
  return { documents: documents.size, actors: accesses.size, views: views.size, pending: pending.size };
}

export function inspectMemory({ documentsById, scheduler, settings }: Workspace): DocumentMemory[] {
  return [...documentsById.values()].map((document) => ({
    documentId: document.documentId,
    ...scheduler.historyUsage(document),
    ...document.aiSnapshots.usage(),
    ...document.renderCache.usage(),
    fontRegistry: settings.fontRegistryStats?.() ?? { parsed: 0, faceDirs: 0, privateFaces: 0 },
    bindingCount: [...document.actors.values()].filter(({ actor }) => actor.actorId.startsWith("mcp:")).length,
  }));
}

export function documentPath(workspace: Workspace, documentId: string): string | undefined {
  return workspace.documentsById.get(documentId)?.path;
}

/** The actor whose write last left the document dirty. */
export function documentMutationOwner(workspace: Workspace, documentId: string): string | undefined {
  return workspace.documentsById.get(documentId)?.mutationOwner;
}

export function saveOwnerActorId(workspace: Workspace, accessToken: string): string {
  return saveOwnerOf(requireAccess(workspace, accessToken));
}

export function persistenceStatus(workspace: Workspace, accessToken: string) {
  const { documentId, revision, state } = requireAccess(workspace, accessToken).document;
  return { documentId, revision, dirty: state.dirty };
}
