/** The records of the workspace: documents, the accesses through which actors use them, and the views that show them. */

import type { DocumentIdentity } from "../../../machine/index.ts";
import type { Deferred } from "../../../shared/index.ts";
import type { PackageArchive } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PersistencePort, PersistentDocument, RecoverySnapshot } from "../../persistence/index.ts";
import type { AiSnapshots } from "../editing/ai-snapshots.ts";
import type { KnownPage } from "../editing/known-pages.ts";
import type { KnownTexts } from "../editing/page-texts.ts";
import type { PageVersions } from "../editing/page-versions.ts";
import type { EventBroker } from "../events/broker.ts";
import type { HistoryAvailability } from "../events/records.ts";
import type { RenderCache } from "../rendering/render-cache.ts";
import type { HistoryEntry } from "../scheduler/history.ts";
import type { Admission } from "../scheduler/records.ts";

export type Permission = "read" | "write" | "save" | "manage-views";

export interface Actor {
  /** The actor's id. That of an agent binding begins with "mcp:". */
  readonly actorId: string;
  readonly kind: "human" | "agent";
  readonly permissions: ReadonlySet<Permission>;
}

/** An open presentation. All paths that lead to the same file share it. */
export interface DocumentSession extends PersistentDocument {
  identity: DocumentIdentity;
  admission: Admission;
  readonly undoStack: HistoryEntry[];
  readonly redoStack: HistoryEntry[];
  /** The accesses by their tokens. */
  readonly actors: Map<string, Access>;
  /** The views by their tokens. */
  readonly views: Map<string, View>;
  readonly events: EventBroker;
  readonly renderCache: RenderCache;
  readonly pageVersions: PageVersions;
  readonly aiSnapshots: AiSnapshots;
  /**
   * The texts that agents last wrote on pages they have made. They are kept after a page is deleted, since an undo or a
   * redo may bring it back.
   */
  readonly agentsPages: KnownTexts;
  /** The versions whose content equals the file. The document is dirty unless it is at one of them. */
  savedVersions: WeakSet<PackageArchive>;
  aiEditing: boolean;
  /** Absent in a workspace without a persistence factory. */
  persistence?: PersistencePort;
  /** Whether undo and redo are available, as the views were last told. */
  historyAvailability?: HistoryAvailability;
  /** The actor whose write last left the document dirty. */
  mutationOwner?: string;
  savedFileReceipt?: SavedFileReceipt;
  /** The state when the run or compound operation that holds the document began. */
  transactionStart?: RecoverySnapshot & { readonly mutationOwner: string | undefined };
  masterEditLease?: MasterEditLease;
  /** The access close that froze the document, and when, in milliseconds since the epoch. */
  closingFor?: { readonly handle: string; readonly since: number };
  /** The handle of the latest quiesce that froze the document. */
  quiesceEpoch?: string;
}

interface SavedFileReceipt {
  readonly path: string;
  readonly outputHash: string;
  readonly receipt: string;
  readonly ownerActorId: string | undefined;
}

export interface MasterEditLease {
  readonly actorToken: string;
  readonly viewToken: string;
  /** The masters and layouts that the view may edit. */
  grants: ReadonlySet<string>;
  activePartPath: string;
}

export type AccessState = "active" | "closing" | "crash-contained";

export interface Access {
  readonly token: string;
  readonly actor: Actor;
  readonly document: DocumentSession;
  /** The width at which reads through this access render slides. */
  readonly fitWidthPx: number;
  /** The actor in whose name an attached access saves. */
  readonly inheritedSaveOwner?: string;
  /** The texts that an agent knows. Absent for people. */
  readonly knownTexts?: KnownTexts;
  /** The pages that an agent knows. Absent for people. */
  knownPages?: readonly KnownPage[];
  state: AccessState;
  /** The access's running operations by id. A close or a quiesce waits for these. */
  readonly operations: Map<string, AccessOperation>;
  closeHandle?: string;
  /** The revision to which the access's latest write has led. */
  lastWrite?: number;
  /** How the access's last exclusive run ended. */
  settledRun?: SettledRun;
}

export interface AccessOperation {
  readonly operationId: string;
  /** Present exactly when the operation can be cancelled. */
  readonly abort: AbortController | undefined;
  /** Resolves when the operation has ended, and never rejects. */
  readonly completion: Deferred<void>;
}

export type SettledRun =
  | { readonly runId: string; readonly status: "committed" }
  | { readonly runId: string; readonly status: "rolled_back"; readonly reason: string };

/** The slide and the selection that a page shows. Only the page changes them, never an edit. */
export interface ViewState {
  /** The index of the slide. */
  page: number;
  zoom: number;
  selectedIds: readonly string[];
  selectedSlideIds?: readonly string[];
}

export interface View extends ViewState {
  readonly token: string;
  /** The caller's own label. */
  readonly viewId?: string;
  readonly actorToken: string;
  readonly document: DocumentSession;
  fitWidthPx: number;
  gesture?: Gesture;
  /** The handle of the view's latest renderer flush. */
  flushHandle?: string;
}

export interface Gesture {
  readonly gestureId: string;
  readonly expectedRevision: number;
  preview: OpRecord;
}
