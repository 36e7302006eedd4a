/** The editing workspace. It contains every open presentation, and people and agents can only change one through it. */
export type { BlockingOperation, ContinueAction } from "./closing/blockers.ts";
export { type CloseDecision, type CloseFailure, CloseOperationError } from "./closing/close-operation-error.ts";
export type { Cancelled, CloseStatus } from "./closing/close-reservation.ts";
export type { QuiesceDecision, QuiesceStatus } from "./closing/quiesce.ts";
export { DocumentMutationCoordinator } from "./concurrency/document-chain.ts";
export { keepTheirs } from "./editing/known-texts.ts";
export type { BatchReceipt, BatchRequest, EditScriptRequest, ExpectedRevision } from "./editing/mutations.ts";
export { type RecalledDeck, type RememberedDeck, recalledDeckSchema } from "./editing/remembered-texts.ts";
export type { ShownDeck } from "./editing/shown-deck.ts";
export { SchedulerError, SlidesWorkspaceError, type SlidesWorkspaceErrorCode, staleRevisionMessage } from "./errors.ts";
export { EventBroker } from "./events/broker.ts";
export type { EventSink, HistoryAvailability, RenderChange, WorkspaceEvent } from "./events/records.ts";
export { NativeSlidesWorkspace } from "./native-workspace.ts";
export type { OpenResult } from "./opening/attach.ts";
export type { OpenRequest } from "./opening/open.ts";
export { ReadOnlySlidesWorkspace } from "./read-only-workspace.ts";
export type { ChartColorScheme } from "./reading/chart-color-schemes.ts";
export type { FontAdviceRequest } from "./reading/font-advice.ts";
export type { MediaResource } from "./reading/media.ts";
export type { DocumentMetrics, DocumentQuery, DocumentSnapshot, QueryResult } from "./reading/queries.ts";
export type { ElementState, SlideState } from "./reading/slide-state.ts";
export type { SlidesApiAnswer } from "./reading/slides-api.ts";
export type { SlideTemplate, TemplateStructure, TemplateTarget } from "./reading/template-structure.ts";
export type { WorkspaceRenderSlide } from "./rendering/render-cache.ts";
export type { RecoveryCheckpoint } from "./saving/checkpoint.ts";
export type { SaveStatus } from "./saving/status.ts";
export type {
  CompoundLease,
  CompoundTerminalReceipt,
  ExclusiveLease,
  MutationReceipt,
  RunCommitReceipt,
  TerminalDecisionReceipt,
} from "./scheduler/records.ts";
export { DocumentScheduler } from "./scheduler/scheduler.ts";
export { cloneFullDocumentState, forkDocumentStateForOps } from "./session/document-state.ts";
export { DocumentDurabilityRouter } from "./session/durability-router.ts";
export type { DocumentMemory } from "./session/inspection.ts";
export type {
  DocumentPathBindingCommitted,
  DocumentPersistenceChanged,
  DocumentSaved,
  RenderResources,
  WorkspaceOptions,
} from "./session/options.ts";
export type { Actor, Permission, SettledRun, ViewState } from "./session/records.ts";
export type { Closed, FlushResult, RendererFlush } from "./session/reservations.ts";
export type { MasterItem } from "./views/master-editing.ts";
export type { AttachViewRequest } from "./views/views.ts";
