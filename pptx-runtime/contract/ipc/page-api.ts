/**
 * The interface of the bridge script for the slides page. If a call fails, it rejects with an error that has a `code`.
 *
 * When it starts, the page subscribes to events, calls `getRuntimeBootstrap`, gets its slides from
 * `consumePendingOpen`, and calls `viewReady` with the revision of the bootstrap. If the document has changed
 * meanwhile, `onDeckChanged` follows. The `dataUrl` of a picture is always a `blob:` address. `pictureMediaType` and
 * `readPicture` return its type and content.
 */

import type { SizeEmu } from "../../records/index.ts";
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

/**
 * The options of direct edits. `projected` means that the page already shows the edit, and needs no `onSlideChanged`
 * for it.
 */
export interface DirectEditOptions {
  readonly projected?: boolean;
}

/**
 * Edits whose answer is an acknowledgement without slides, or null if nothing was applied. The new slides follow as an
 * event.
 */
export interface DirectEdits {
  addElement(input: SlidesArg<"addElement">, options?: DirectEditOptions): Promise<AddElementAnswer | null>;
  /**
   * Moves, resizes or rotates an element. With `preview`, it only returns the slide as it would look, without changing
   * the document or its history.
   */
  editTransform(input: SlidesArg<"editTransform"> & { preview: true }): Promise<RenderSlide | null>;
  editTransform(
    input: SlidesArg<"editTransform"> & { preview?: false },
    options?: DirectEditOptions,
  ): Promise<DirectMutationAck | null>;
  deleteElement(input: SlidesArg<"deleteElement">, options?: DirectEditOptions): Promise<DirectMutationAck | null>;
  applyTxn(input: SlidesArg<"applyTxn">): Promise<ApplyTxnAnswer>;
  /** Begins a batch. Returns false if there is one already. */
  beginHistoryBatch(): Promise<boolean>;
  /** Ends the batch. Null if there is none. The batch has also ended if this fails. */
  endHistoryBatch(): Promise<HistoryBatchAck | null>;
  undo(): Promise<DirectMutationAck>;
  redo(): Promise<DirectMutationAck>;
}

export type PublicCalls = Omit<SlidesApi, keyof DirectEdits>;

export type PassedEventName = Exclude<SlidesEvent, keyof DocumentEvents>;
export type PassedEvents = Pick<SlidesApiEvents, PassedEventName>;

/** An event. If others were lost before it, the page gets "resync-required" instead. */
export type PageEvent =
  | WorkspaceEvent
  | (Omit<WorkspaceEvent, "kind" | "payload"> & { kind: "resync-required"; payload: { reason: "event-sequence-gap" } });

export interface DocumentEvents {
  readonly onEvent: Subscribe<[PageEvent]>;
  readonly onDeckChanged: Subscribe<[DeckState]>;
  readonly onSlideChanged: Subscribe<[ChangedSlide]>;
  /** A new listener is immediately called with the present state. */
  readonly onHistoryChanged: Subscribe<[HistoryAvailability]>;
  /** Called if the document has changed but its slides couldn't be read, so that the page shows an outdated state. */
  readonly onRefreshFailed: Subscribe<[SlidesIpcError]>;
  /** Sends slides to the page, which keeps them. Later lists have numbers instead. See `SentSlides`. */
  readonly onSlidesSent: Subscribe<[SentSlidesMessage]>;
}

/** The control methods. A refusal is returned as a result instead of an error. */
export interface NativeControls {
  open(request?: { fitWidthPx?: number }): Promise<SlidesIpcResult<NativeOpenResult>>;
  /** A slide can also be named by its id, which finds it wherever others have moved it. */
  query(request: DocumentQuery | { kind: "slide"; slideId: string }): Promise<SlidesIpcResult<SlidesQueryResult>>;
  updateView(patch: ViewPatch): Promise<SlidesIpcResult<{ status: "updated" }>>;
  beginCloseAccess(reason: "window-closed"): Promise<SlidesIpcResult<AccessCloseResult>>;
  resolveCloseAccess(handle: string, decision: "save" | "discard"): Promise<SlidesIpcResult<AccessCloseResult>>;
  continueCloseAccess(handle: string, action: ContinueAction): Promise<SlidesIpcResult<AccessCloseResult>>;
  cancelCloseAccess(handle: string): Promise<SlidesIpcResult<AccessCloseResult>>;
}

export type SlidesPageApi = PublicCalls & DirectEdits & PassedEvents & DocumentEvents & NativeControls;

/**
 * Handles a flush. In the step "begin", the page sends the text that is being typed by `editText`, `editTableCell` or
 * `setNotes`, with up to three calls.
 */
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
  /**
   * Tells which slides the page shows, by their ids. All later calls name slides by their places there, and reach these
   * slides wherever others have moved them.
   */
  showSlides(slideIds: readonly string[]): void;
  /** Requests the whole deck for `onDeckChanged`, for example after `onRefreshFailed`. */
  refreshDeck(): void;
  /**
   * Reads the bytes of a picture's `dataUrl`, since the page's policy doesn't allow it to fetch them. Null for other
   * addresses.
   */
  readPicture(address: string): Promise<Uint8Array | null>;

  readonly initialAutoSaveEnabled: boolean;
  getUiPreferences(): Promise<InternalResponse<"getUiPreferences">>;
  setUiPreference(request: InternalRequest<"setUiPreference">): Promise<InternalResponse<"setUiPreference">>;
  readonly onAutoSavePreference: Subscribe<[enabled: boolean]>;
  /** Called when autosave has stopped, because the file on disk is no longer the opened one. */
  readonly onAutosaveConflict: Subscribe<[AutosaveConflict]>;

  /** Shows the confirmation for a request, or hides it with null. */
  readonly onTaskCloseDialog: Subscribe<[requestId: string | null]>;
  chooseTaskCloseDialog(requestId: string, action: "confirm" | "cancel"): void;

  startPresentation(id: string, mode: "show" | "presenter"): Promise<{ audience: boolean }>;
  endPresentation(id: string): Promise<void>;
  readonly onPresentationStop: Subscribe<[id: string]>;
  /**
   * Opens a web or mail address with the system, after a click in a running show. Returns false if it wasn't opened.
   */
  openShowLink(url: string): Promise<boolean>;
  requestDisplayCaptureGrant(kinds: ("screen" | "window")[]): Promise<{ grant: string } | null>;
  /** Captures a picture of the screen or window that the person chooses, for `addImageBytes`. Null if they cancel. */
  captureDisplay(grant: string): Promise<InternalResponse<"captureDisplay">>;
  /**
   * Begins a recording of the screen or window that the person chooses, which `insertMedia` can then insert. Null if
   * they cancel.
   */
  recordDisplay(grant: string): Promise<InternalResponse<"recordDisplay">>;
  stopDisplayRecording(): void;

  /** Whether there is a conversation for the requests below. */
  readonly hasConversation: boolean;
  requestFactCheck(): Promise<RelayAnswer>;
  requestSelectionEdit(instruction: string): Promise<RelayAnswer>;
  requestAiPreset(request: AiPresetRequest): Promise<RelayAnswer>;
  /**
   * Moves the focus to the conversation, where the person can write about the selection. Fails if there is no thread.
   * The text that was typed meanwhile is sent by a second call.
   */
  requestAssistant(typed?: string): Promise<RelayAnswer>;
  /**
   * Returns whether the editor can use a model of the conversation. If there is none, the person is asked to add one.
   */
  requestModel(): Promise<RelayAnswer>;

  openResourceIngress(manifest: ResourceStreamManifest): Promise<ResourceIngressHandle>;
  readonly commitExportImages: Streamed<"exportImages">;
  readonly commitExportPdf: Streamed<"exportPdf">;
  readonly commitPrint: Streamed<"printSlides">;
  /** Opens an exported file, or the folder that contains it. Returns false if the system couldn't. */
  openExported(path: string, how: InternalRequest<"openExported">["how"]): Promise<boolean>;
  /** Asks for a path and saves the earlier version there, unless autosave has never written the file. */
  saveEarlierVersion(): Promise<InternalResponse<"saveEarlierVersion">>;
  /** Lets the person pick another presentation for a window whose file couldn't be opened. */
  openInstead(what: InternalRequest<"openInstead">["what"]): void;
}

export interface SlidesPageAttachments {
  /** Lets the person choose files. Null if they cancel. */
  pickAttachments(): Promise<AttachmentAddResult | null>;
  /**
   * Returns a handle of a dropped file for `addAttachmentPaths`. Empty if the file has no path. The page never gets the
   * path itself.
   */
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
