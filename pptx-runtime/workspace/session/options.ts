/** The settings and services that the host gives the workspace. */

import {
  type DocumentOwnershipGuard,
  MAIN_PROCESS_SURFACE,
  type StableDocumentSource,
  type WorkspaceSavePolicy,
} from "../../../machine/index.ts";
import type { FontRegistryStats, NodeSlidesRenderResources } from "../../host-services/index.ts";
import type { DurabilityPort, PathBindingCommit, WorkspacePersistenceFactory } from "../../persistence/index.ts";

export type RenderResources = Pick<NodeSlidesRenderResources, "ready" | "metrics" | "media"> &
  Partial<Pick<NodeSlidesRenderResources, "readFonts" | "releaseDocumentFonts">>;

export interface DocumentPathBindingCommitted extends PathBindingCommit {
  readonly kind: "document-path-binding-committed";
  readonly documentId: string;
}

export interface DocumentPersistenceChanged {
  readonly kind: "document-persistence-changed";
  readonly documentId: string;
  /** The revision whose content the file holds. */
  readonly sourceRevision: number;
  readonly revision: number;
  readonly stateId: string;
  readonly dirty: boolean;
}

export interface DocumentSaved {
  readonly documentId: string;
  readonly path: string;
  readonly ownerActorId: string | undefined;
  readonly sourceRevision: number;
  readonly stateId: string;
  readonly outputHash: string;
  /** Milliseconds since the epoch. */
  readonly savedAt: number;
}

/** The limits of the history, the first three for each document. */
interface Budgets {
  readonly maxRenderCacheBytes: number;
  readonly maxRenderCacheWidths: number;
  readonly maxAiSnapshots: number;
  readonly aiSnapshotTtlMs: number;
}

/** The workspace's options. Failures of callbacks are ignored. */
export interface WorkspaceOptions extends Partial<Budgets> {
  readonly source: Pick<StableDocumentSource, "identify" | "readVerified">;
  readonly ownership: Pick<DocumentOwnershipGuard, "acquire" | "release">;
  /** The name of this process in ownership records. */
  readonly ownerSurface?: string;
  readonly renderResources?: RenderResources;
  /** Creates the persistence of a document, without which nothing can be saved. Either this or `durability` is required. */
  readonly persistenceFactory?: WorkspacePersistenceFactory;
  readonly durability?: DurabilityPort;
  readonly savePolicy?: Pick<WorkspaceSavePolicy, "isProtectedSource" | "assertWritableTarget" | "reserveTarget">;
  readonly maxHistoryBytes?: number;
  /** How long a close may keep a document frozen before an open takes it for abandoned. */
  readonly staleQuiesceMs?: number;
  readonly fontRegistryStats?: () => FontRegistryStats;
  readonly onDocumentPathBindingCommitted?: (binding: DocumentPathBindingCommitted) => unknown;
  readonly onDocumentPersistenceChanged?: (change: DocumentPersistenceChanged) => unknown;
  /** Called when a save has written new content. If it returns a string, that is the save's receipt. */
  readonly onDocumentSaved?: (saved: DocumentSaved) => unknown;
}

export type WorkspaceSettings = WorkspaceOptions & Budgets & { ownerSurface: string; staleQuiesceMs: number };

const DEFAULT_RENDER_CACHE_BYTES = 48 * 1024 * 1024;
const DEFAULT_RENDER_CACHE_WIDTHS = 3;
const DEFAULT_MAX_AI_SNAPSHOTS = 4;
const DEFAULT_AI_SNAPSHOT_TTL_MS = 15 * 60_000;
const STALE_QUIESCE_MS = 5 * 60_000;

export function workspaceSettings(options: WorkspaceOptions): WorkspaceSettings {
  const budgets: Budgets = {
    maxRenderCacheBytes: options.maxRenderCacheBytes ?? DEFAULT_RENDER_CACHE_BYTES,
    maxRenderCacheWidths: options.maxRenderCacheWidths ?? DEFAULT_RENDER_CACHE_WIDTHS,
    maxAiSnapshots: options.maxAiSnapshots ?? DEFAULT_MAX_AI_SNAPSHOTS,
    aiSnapshotTtlMs: options.aiSnapshotTtlMs ?? DEFAULT_AI_SNAPSHOT_TTL_MS,
  };
  if (Object.values(budgets).some((budget) => !Number.isSafeInteger(budget) || budget < 1)) {
    throw new RangeError("Invalid PPT memory budget");
  }
  if (!options.durability && !options.persistenceFactory) {
    throw new TypeError("NativeSlidesWorkspace requires durability or a persistenceFactory");
  }
  const { ownerSurface = MAIN_PROCESS_SURFACE, staleQuiesceMs = STALE_QUIESCE_MS } = options;
  return { ...options, ...budgets, ownerSurface, staleQuiesceMs };
}
