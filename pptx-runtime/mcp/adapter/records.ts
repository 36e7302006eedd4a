/**
 * The state that the adapter's functions share. Its tables change only in synchronous code; the workspace orders the
 * writes.
 */
import { errorCode } from "../../../shared/index.ts";
import type { DocumentSnapshot, NativeSlidesWorkspace } from "../../workspace/index.ts";

export interface AdapterOptions extends Partial<AdapterTiming> {
  readonly workspace: NativeSlidesWorkspace;
  /** Called before a save, so that the host can commit the editors' pending edits. If it fails, so does the save. */
  readonly beforeSave?: (documentId: string) => Promise<unknown>;
  readonly beforePage?: (documentId: string, slideId?: string) => Promise<unknown>;
}

interface AdapterTiming {
  readonly now: () => number;
  readonly defaultCapabilityTtlMs: number;
  /** The longest lifetime of a capability, and how long after the latest issue it can be renewed. */
  readonly maxCapabilityTtlMs: number;
  readonly defaultRunTimeoutMs: number;
  readonly maxRunTimeoutMs: number;
}

export const DEFAULT_TIMING: AdapterTiming = {
  now: () => Date.now(),
  defaultCapabilityTtlMs: 10 * 60_000,
  maxCapabilityTtlMs: 2 * 60 * 60_000,
  defaultRunTimeoutMs: 5 * 60_000,
  maxRunTimeoutMs: 30 * 60_000,
};

/** The minimum lifetime of capabilities and runs. */
export const MIN_GRANT_MS = 1000;

export interface Adapter extends AdapterTiming, Omit<AdapterOptions, keyof AdapterTiming> {
  /** The bindings by id. A document has at most one. */
  readonly bindings: Map<string, Binding>;
  /** The bindings that are being created, by document id. */
  readonly creations: Map<string, Promise<Binding>>;
  /** The capabilities by the digest of their tokens, so that a look-up never compares secrets. */
  readonly capabilities: Map<string, Capability>;
  readonly removalListeners: Set<RemovalListener>;
}

export type RemovalListener = (removed: { bindingId: string; documentId: string }) => void;

/** The one agent actor of a document. It outlives the capabilities that name it. */
export interface Binding {
  readonly bindingId: string;
  readonly accessToken: string;
  readonly documentId: string;
  /** When its latest capability was issued. */
  grantedAt: number;
  /** The latest expiry of its capabilities. Without any capability, the binding is kept until then. */
  expiresAt: number;
  /** The number of reasons to keep the binding. It is never removed while there are any. */
  pins: number;
  cleanup?: Promise<void>;
  idleTimer?: NodeJS.Timeout;
  retryTimer?: NodeJS.Timeout;
  /**
   * Whether a run is committed when its agent has gone or its time is up. A conversation lists what its agents have
   * done, so that stays. The runs of other agents are rolled back.
   */
  keepsRuns: boolean;
  activeRun?: ActiveRun;
  lastRun?: FinishedRun;
  /** Whether a run shows the editing indicator. It is also shown during any write. */
  editingRun: boolean;
  editingCalls: number;
  lastEditing: boolean;
}

export interface Capability {
  readonly key: string;
  readonly binding: Binding;
  expiresAt: number;
  timer?: NodeJS.Timeout;
}

export type EndReason = "cancel" | "timeout" | "client-crash";

interface ActiveRun {
  readonly runId: string;
  readonly timer: NodeJS.Timeout;
  readonly deadline: number;
}

export type FinishedRun =
  | { readonly status: "committed"; readonly runId: string }
  | {
      readonly status: "rolled_back";
      readonly runId: string;
      readonly reason: string;
      readonly acknowledgementRequired: boolean;
    };

export type RunState =
  | { readonly status: "idle" }
  | { readonly status: "active"; readonly runId: string; readonly deadline: number }
  | FinishedRun;

/** The bound document as tools see it. */
export interface DeckSnapshot extends DocumentSnapshot {
  readonly aiRun: RunState;
  readonly workingPath?: string;
  /** Whether the page has text to translate. Set if the snapshot was read for one page. */
  readonly hasTranslatableText?: boolean;
}

export function isAccessGone(error: unknown): boolean {
  return errorCode(error) === "ACCESS_NOT_FOUND";
}
