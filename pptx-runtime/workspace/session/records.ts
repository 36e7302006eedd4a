/** Who is in the workspace: documents, the accesses through which actors use them, and the views that show them. */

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
  /** An agent binding's begins with "mcp:". */
  readonly actorId: string;
  readonly kind: "human" | "agent";
  readonly permissions: ReadonlySet<Permission>;
}

/** One open presentation, shared by every path that leads to its file. */
export interface DocumentSession extends PersistentDocument {
  identity: DocumentIdentity;
  admission: Admission;
  readonly undoStack: HistoryEntry[];
  readonly redoStack: HistoryEntry[];
  /** By access token. */
  readonly actors: Map<string, Access>;
  /** By view token. */
  readonly views: Map<string, View>;
  readonly events: EventBroker;
  readonly renderCache: RenderCache;
  readonly pageVersions: PageVersions;
  readonly aiSnapshots: AiSnapshots;
  /** What agents wrote last on the pages that they have made. It outlives these, since an undo or a redo brings them back. */
  readonly agentsPages: KnownTexts;
  /** The versions whose content is that of the file. The document is dirty exactly when it is at none of them. */
  savedVersions: WeakSet<PackageArchive>;
  aiEditing: boolean;
  /** Absent in a workspace without a persistence factory. */
  persistence?: PersistencePort;
  /** What the views were last told. */
  historyAvailability?: HistoryAvailability;
  /** The actor whose write last left the document dirty. */
  mutationOwner?: string;
  savedFileReceipt?: SavedFileReceipt;
  /** How things stood when the run or compound operation that holds the document began. */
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
  /** The masters and layouts that the view was offered. */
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
  /** For an access that was attached to another one: the actor that it saves for. */
  readonly inheritedSaveOwner?: string;
  /** An agent's. */
  readonly knownTexts?: KnownTexts;
  /** An agent's. */
  knownPages?: readonly KnownPage[];
  state: AccessState;
  /** What runs through the access now, by operation id. A close or a quiesce waits for these. */
  readonly operations: Map<string, AccessOperation>;
  closeHandle?: string;
  /** How its last exclusive run ended. */
  settledRun?: SettledRun;
}

export interface AccessOperation {
  readonly operationId: string;
  /** Present exactly when the operation can be cancelled. */
  readonly abort: AbortController | undefined;
  /** Never fails. */
  readonly completion: Deferred<void>;
}

export type SettledRun =
  | { readonly runId: string; readonly status: "committed" }
  | { readonly runId: string; readonly status: "rolled_back"; readonly reason: string };

/** What a page shows and has selected. Only the page changes it, never an edit. */
export interface ViewState {
  /** A slide index. */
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
  /** The handle of its latest renderer flush. */
  flushHandle?: string;
}

export interface Gesture {
  readonly gestureId: string;
  readonly expectedRevision: number;
  preview: OpRecord;
}
