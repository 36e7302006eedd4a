/** What the views of a document are told. */

/** Which slides have to be drawn again. */
export type RenderChange =
  | { readonly slideIndices: readonly number[]; readonly slideIds: readonly string[] }
  | { readonly fullSync: true; readonly reason?: "master-close" };

/** The slides that a step of the history reaches, where it leaves all others and their order alone. */
export interface StepReach {
  readonly changed: readonly number[];
  /** Those, and others whose elements now go by other names. */
  readonly redrawn: readonly number[];
}

/** Why the document went to another version as a whole. */
export type ResetCause =
  | { readonly direction: string; readonly runId?: string; readonly compoundId?: string; readonly reach?: StepReach }
  | { readonly reason: "discard" };

export interface HistoryAvailability {
  readonly canUndo: boolean;
  readonly canRedo: boolean;
}

/** Of all that a view missed, what it can't read off the slides when it fetches them again. */
export interface FullState extends HistoryAvailability {
  readonly dirty: boolean;
}

export type EventContent =
  | { readonly kind: "document-changed"; readonly payload: RenderChange }
  | { readonly kind: "document-reset"; readonly payload: ResetCause }
  | { readonly kind: "history-changed"; readonly payload: HistoryAvailability }
  | { readonly kind: "persistence-changed"; readonly payload: { sourceRevision: number; dirty: boolean } }
  | { readonly kind: "mcp-activity" }
  | { readonly kind: "ai-editing-changed"; readonly payload: { active: boolean } }
  | { readonly kind: "resync-required"; readonly payload: { reason: "event-backpressure"; viewToken: string } }
  | { readonly kind: "full-state"; readonly payload: FullState };

export type EventDraft = EventContent & {
  /** The only view that gets the event. */
  readonly targetViewToken?: string;
  /** The view that already shows the change; its copy is marked `projected`. */
  readonly projectedViewToken?: string;
};

export type WorkspaceEvent = EventContent & {
  readonly documentId: string;
  /** One counter for all views of the document, from 1. A view that finds a gap reads the document again. */
  readonly eventSequence: number;
  readonly revision: number;
  readonly stateId: string;
  readonly projected?: true;
};

/** Gets the next event only when it is done with this one, and none after its first failure. */
export type EventSink = (event: WorkspaceEvent) => unknown;
