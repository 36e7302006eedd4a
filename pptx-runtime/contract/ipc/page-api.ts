/**
 * Everything that the bridge script gives the slides page. A failed call rejects with an error that has a `code`.
 *
 * The page starts so: it subscribes, takes `getRuntimeBootstrap`, gets its slides from `consumePendingOpen`, and calls
 * `viewReady` with the bootstrap's revision; if the document has moved on meanwhile, `onDeckChanged` follows. In every
 * render record a picture's `dataUrl` is a `blob:` address: `pictureMediaType` and `readPicture` tell what is behind it.
 */
import type { RenderSlide } from "../../render/index.ts";
import type {
  Cancelled,
  CloseStatus,
  ContinueAction,
  DocumentQuery,
  HistoryAvailability,
  QueryResult,
  WorkspaceEvent,
} from "../../workspace/index.ts";
import type { SlidesApiEvents, SlidesEvent } from "../events.ts";
import type { SlidesApi, SlidesArg, SlidesMethod, SlidesResult } from "../methods/table.ts";
import type { SizeEmu } from "../records/geometry.ts";
import type { DocumentVersion } from "./binding.ts";
import type { NativeOpenResult, SlidesIpcError, SlidesIpcResult, ViewPatch } from "./controls.ts";
import type { AddElementAnswer, ApplyTxnAnswer, DirectMutationAck, HistoryBatchAck } from "./direct-edits.ts";
import type { SlidesRuntimeBootstrap } from "./envelopes.ts";
import type { InternalRequest, InternalResponse, RendererFlushReason } from "./internal-bridge.ts";
import type {
  AiPresetRequest,
  AttachmentAddResult,
  AttachmentImage,
  AttachmentText,
  ChatBinding,
  ChatMessage,
  ChatProject,
  RelayAnswer,
  StoredChatMessage,
  TimelineEntry,
} from "./panel-services.ts";
import type { SentSlidesMessage } from "./sent-slides.ts";
import type { ResourceStreamManifest } from "./streams.ts";

/** The page's four globals. */
export interface SlidesPageGlobals {
  readonly slidesApi: SlidesPageApi;
  readonly slidesRuntime: SlidesPageRuntime;
  readonly slidesAttachments: SlidesPageAttachments;
  readonly slidesProjects: SlidesPageProjects;
}

type Unsubscribe = () => void;
type Subscribe<Args extends readonly unknown[]> = (listener: (...args: Args) => void) => Unsubscribe;

export type SlidesQueryResult =
  | Exclude<QueryResult<RenderSlide>, { kind: "document-status" }>
  | (Extract<QueryResult, { kind: "document-status" }> & { readonly history: HistoryAvailability });
export type AccessCloseResult = CloseStatus | Cancelled;

export interface DeckState extends DocumentVersion {
  readonly slides: readonly RenderSlide[];
  readonly size: SizeEmu;
}

export interface ChangedSlide extends DocumentVersion {
  readonly slideIndex: number;
  readonly slide: RenderSlide;
  readonly size: SizeEmu;
}

/** `projected`: the page has drawn the edit itself, and wants no `onSlideChanged` for it. */
export interface DirectEditOptions {
  readonly projected?: boolean;
}

/** Edits that answer an acknowledgement and no slides; null if nothing was applied. The redraw comes as an event. */
export interface DirectEdits {
  addElement(input: SlidesArg<"addElement">, options?: DirectEditOptions): Promise<AddElementAnswer | null>;
  /**
   * Moves, resizes or rotates an element. With `preview`, it only answers the slide as it would look, and the document
   * and its history stay as they are.
   */
  editTransform(input: SlidesArg<"editTransform"> & { preview: true }): Promise<RenderSlide | null>;
  editTransform(
    input: SlidesArg<"editTransform"> & { preview?: false },
    options?: DirectEditOptions,
  ): Promise<DirectMutationAck | null>;
  deleteElement(input: SlidesArg<"deleteElement">, options?: DirectEditOptions): Promise<DirectMutationAck | null>;
  applyTxn(input: SlidesArg<"applyTxn">): Promise<ApplyTxnAnswer>;
  /** False when a batch is open already. */
  beginHistoryBatch(): Promise<boolean>;
  /** Null when none is open. The batch is over even when this fails. */
  endHistoryBatch(): Promise<HistoryBatchAck | null>;
  undo(): Promise<DirectMutationAck>;
  redo(): Promise<DirectMutationAck>;
}

export type PublicCalls = Omit<SlidesApi, keyof DirectEdits>;

export type PassedEventName = Exclude<SlidesEvent, keyof DocumentEvents>;
export type PassedEvents = Pick<SlidesApiEvents, PassedEventName>;

/** An event. If it shows that others were lost, the page gets a "resync-required" in its place. */
export type PageEvent =
  | WorkspaceEvent
  | (Omit<WorkspaceEvent, "kind" | "payload"> & { kind: "resync-required"; payload: { reason: "event-sequence-gap" } });

export interface DocumentEvents {
  readonly onEvent: Subscribe<[PageEvent]>;
  readonly onDeckChanged: Subscribe<[DeckState]>;
  readonly onSlideChanged: Subscribe<[ChangedSlide]>;
  /** A new listener is told at once what is known. */
  readonly onHistoryChanged: Subscribe<[HistoryAvailability]>;
  /** The document has changed and its slides could not be fetched: what the page shows is out of date. */
  readonly onRefreshFailed: Subscribe<[SlidesIpcError]>;
  /** Sends slides to a page that keeps them. All lists have numbers in their places then. See `SentSlides`. */
  readonly onSlidesSent: Subscribe<[SentSlidesMessage]>;
}

/** Controls that answer a refusal instead of rejecting with it. */
export interface NativeControls {
  open(request?: { fitWidthPx?: number }): Promise<SlidesIpcResult<NativeOpenResult>>;
  query(request: DocumentQuery): Promise<SlidesIpcResult<SlidesQueryResult>>;
  updateView(patch: ViewPatch): Promise<SlidesIpcResult<{ status: "updated" }>>;
  beginCloseAccess(reason: "window-closed"): Promise<SlidesIpcResult<AccessCloseResult>>;
  resolveCloseAccess(handle: string, decision: "save" | "discard"): Promise<SlidesIpcResult<AccessCloseResult>>;
  continueCloseAccess(handle: string, action: ContinueAction): Promise<SlidesIpcResult<AccessCloseResult>>;
  cancelCloseAccess(handle: string): Promise<SlidesIpcResult<AccessCloseResult>>;
}

export type SlidesPageApi = PublicCalls & DirectEdits & PassedEvents & DocumentEvents & NativeControls;

/** In "begin" the page commits what is being typed, by `editText`, `editTableCell` or `setNotes`: three calls at most. */
export type RendererFlushHandler = (step: { phase: "begin" | "end"; reason: RendererFlushReason }) => unknown;

export interface SlideSnapshot {
  readonly pngBase64: string;
  readonly width: number;
  readonly height: number;
}

export type SnapshotSlideHandler = (slide: RenderSlide) => SlideSnapshot | Promise<SlideSnapshot>;

interface AutosaveConflict {
  readonly code: string;
  readonly message: string;
}

export interface ResourceIngressHandle {
  readonly token: string;
  /** Writes one resource. Resources are written one at a time, in the order of their indexes. */
  writeResource(index: number, bytes: ArrayBuffer | Uint8Array): Promise<void>;
  complete(): Promise<{ token: string; hashes: readonly string[] }>;
  abort(): void;
}

type Streamed<Method extends SlidesMethod> = (
  request: Extract<SlidesArg<Method>, { streamToken: string }>,
) => Promise<SlidesResult<Method>>;

export interface SlidesPageRuntime {
  getRuntimeBootstrap(): Promise<SlidesRuntimeBootstrap>;
  reportBootstrapFailure(code: string): void;
  getRuntimeCapabilities(): Promise<InternalResponse<"capabilities">>;
  viewReady(revision: number): Promise<void>;
  onRendererFlush(handler: RendererFlushHandler): Unsubscribe;
  onSnapshotSlide(handler: SnapshotSlideHandler): Unsubscribe;
  /** The document's revision in the latest answer or event. */
  documentRevision(): number;
  /** Fetches the whole deck for `onDeckChanged`, as after `onRefreshFailed`. */
  refreshDeck(): void;
  /** The bytes behind a picture's `dataUrl`, which the page's policy forbids it to fetch; null for another address. */
  readPicture(address: string): Promise<Uint8Array | null>;

  readonly initialAutoSaveEnabled: boolean;
  getUiPreferences(): Promise<InternalResponse<"getUiPreferences">>;
  setUiPreference(request: InternalRequest<"setUiPreference">): Promise<InternalResponse<"setUiPreference">>;
  readonly onAutoSavePreference: Subscribe<[enabled: boolean]>;
  /** Autosave has paused, because the file on disk is no longer the one that was opened. */
  readonly onAutosaveConflict: Subscribe<[AutosaveConflict]>;

  /** A request id shows the confirmation, null hides it. */
  readonly onTaskCloseDialog: Subscribe<[requestId: string | null]>;
  chooseTaskCloseDialog(requestId: string, action: "confirm" | "cancel"): void;

  startPresentation(id: string, mode: "show" | "presenter"): Promise<{ audience: boolean }>;
  endPresentation(id: string): Promise<void>;
  readonly onPresentationStop: Subscribe<[id: string]>;
  /** Hands a web or mail address to the system, after a click in a running show. False when it was not opened. */
  openShowLink(url: string): Promise<boolean>;
  requestDisplayCaptureGrant(kinds: ("screen" | "window")[]): Promise<{ grant: string } | null>;
  /** A still of what the user picks, as `addImageBytes` takes it; null when they pick nothing. */
  captureDisplay(grant: string): Promise<InternalResponse<"captureDisplay">>;
  /** Begins to record what the user picks, for `insertMedia` to put on a slide; null when they pick nothing. */
  recordDisplay(grant: string): Promise<InternalResponse<"recordDisplay">>;
  stopDisplayRecording(): void;

  /** Whether there is a conversation to take the requests below. */
  readonly hasConversation: boolean;
  requestFactCheck(): Promise<RelayAnswer>;
  requestSelectionEdit(instruction: string): Promise<RelayAnswer>;
  requestAiPreset(request: AiPresetRequest): Promise<RelayAnswer>;
  /**
   * The person goes on in the conversation's own box, about what is selected here. Refused where no thread is beside. What
   * they typed on the way there follows in a second request.
   */
  requestAssistant(typed?: string): Promise<RelayAnswer>;
  /** Returns whether the conversation has a model to lend. Without one, the person is asked there to add one first. */
  requestModel(): Promise<RelayAnswer>;

  openResourceIngress(manifest: ResourceStreamManifest): Promise<ResourceIngressHandle>;
  readonly commitExportImages: Streamed<"exportImages">;
  readonly commitExportPdf: Streamed<"exportPdf">;
  readonly commitPrint: Streamed<"printSlides">;
  /** The file itself, or the folder that it lies in. False when the system opened neither. */
  openExported(path: string, how: InternalRequest<"openExported">["how"]): Promise<boolean>;
  /** Asks where to, unless autosave has never written the deck's file. */
  saveEarlierVersion(): Promise<InternalResponse<"saveEarlierVersion">>;
  /** Lets the person pick another presentation for a window whose file couldn't be opened. */
  openInstead(what: InternalRequest<"openInstead">["what"]): void;
}

export interface SlidesPageAttachments {
  /** Null when the user cancels. */
  pickAttachments(): Promise<AttachmentAddResult | null>;
  /** A drop handle for `addAttachmentPaths`, or "" for a file that has no path. The page never learns the path. */
  getPathForFile(file: File): Promise<string>;
  addAttachmentPaths(dropHandles: readonly string[]): Promise<AttachmentAddResult>;
  addPastedImage(bytes: ArrayBuffer | Uint8Array, extension: string): Promise<AttachmentAddResult>;
  readAttachment(handle: string, offset: number, maxChars: number): Promise<AttachmentText>;
  readAttachmentImage(handle: string): Promise<AttachmentImage>;
}

export interface SlidesPageProjects {
  resolveChat(request?: { newChat: true }): Promise<ChatBinding>;
  appendChat(request: { chatId: string } & (ChatMessage | { messages: readonly ChatMessage[] })): Promise<void>;
  loadChat(request: { chatId: string; limit?: number }): Promise<StoredChatMessage[]>;
  rebindChat(): Promise<ChatBinding>;
  listProjects(): Promise<ChatProject[]>;
  createProject(request: { name: string }): Promise<ChatProject>;
  renameProject(request: { id: string; name: string }): Promise<void>;
  deleteProject(request: { id: string }): Promise<void>;
  moveFile(request: { projectId: string }): Promise<void>;
  getTimeline(request: { projectId: string; limit?: number }): Promise<TimelineEntry[]>;
}
