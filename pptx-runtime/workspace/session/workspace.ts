/**
 * The workspace's data, and look-ups in it. The operations are plain functions over this record.
 *
 * They run on one thread and interleave where they wait. Four guards order them, outermost first. A function that holds
 * one may wait for those below it, but never for one above, nor for the same one again:
 *
 *   chain      the writes of one document, one after another
 *   saveQueue  the saves of one document, one after another
 *   mutex      every change of the tables below, for all documents
 *   scheduler  refuses, rather than queues, a write that overlaps another
 *
 * A request acquires the mutex on arrival and joins the chain straight after, so requests take their turns in call
 * order.
 */

import type { AsyncMutex } from "../../../shared/index.ts";
import type { PersistencePort } from "../../persistence/index.ts";
import type { DocumentMutationCoordinator } from "../concurrency/document-chain.ts";
import { SlidesWorkspaceError } from "../errors.ts";
import type { ParsedAhead } from "../opening/ahead.ts";
import type { Admission } from "../scheduler/records.ts";
import type { DocumentScheduler } from "../scheduler/scheduler.ts";
import type { DocumentDurabilityRouter } from "./durability-router.ts";
import type { WorkspaceSettings } from "./options.ts";
import type { Access, DocumentSession, View } from "./records.ts";
import type { CloseReservation, FlushReservation, PendingOpen, QuiesceReservation, Shutdown } from "./reservations.ts";

export interface Workspace {
  readonly settings: WorkspaceSettings;
  readonly chain: DocumentMutationCoordinator;
  readonly saveQueue: DocumentMutationCoordinator;
  readonly mutex: AsyncMutex;
  readonly scheduler: DocumentScheduler<DocumentSession>;
  readonly durability: DocumentDurabilityRouter;
  admission: Admission;
  /** The open documents by identity key. */
  readonly documents: Map<string, DocumentSession>;
  readonly documentsById: Map<string, DocumentSession>;
  /** The opens that are under way, by identity key. */
  readonly pending: Map<string, PendingOpen>;
  /** Files that are parsed ahead of time, by identity key; see `prepareOpen`. */
  readonly ahead: Map<string, Promise<ParsedAhead | undefined>>;
  readonly accesses: Map<string, Access>;
  readonly views: Map<string, View>;
  readonly flushReservations: Map<string, FlushReservation>;
  readonly closeReservations: Map<string, CloseReservation>;
  readonly quiesceReservations: Map<string, QuiesceReservation>;
  shutdown?: Shutdown;
}

export function requireAccess(workspace: Workspace, accessToken: string): Access {
  const access = workspace.accesses.get(accessToken);
  if (!access) throw new SlidesWorkspaceError("ACCESS_NOT_FOUND", "The access is not active");
  return access;
}

export function documentOf(workspace: Workspace, accessToken: string): DocumentSession {
  return requireAccess(workspace, accessToken).document;
}

export function requireView(workspace: Workspace, viewToken: string): View {
  const view = workspace.views.get(viewToken);
  if (!view) throw new SlidesWorkspaceError("VIEW_NOT_FOUND", "The view is not active");
  return view;
}

export function requireOwnedView(workspace: Workspace, accessToken: string, viewToken: string): View {
  const view = documentOf(workspace, accessToken).views.get(viewToken);
  if (view?.actorToken === accessToken) return view;
  throw new SlidesWorkspaceError("VIEW_NOT_FOUND", "The view is not bound to this actor access");
}

export function requirePersistence({ persistence }: DocumentSession): PersistencePort {
  if (persistence) return persistence;
  const message = "Durable file persistence is not configured for this workspace";
  throw new SlidesWorkspaceError("FEATURE_NOT_AVAILABLE_IN_PHASE1", message);
}

/** The actor to which the access's changes and saves are attributed. */
export function saveOwnerOf({ inheritedSaveOwner, actor }: Access): string {
  return inheritedSaveOwner ?? actor.actorId;
}
