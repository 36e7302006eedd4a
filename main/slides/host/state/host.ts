/**
 * The state that the slides host's functions share. Each concern is a folder of plain functions over this record, and
 * `native-host.ts` lists them all. Everything runs on one thread and interleaves only at an await, after which a
 * function checks its assumptions again.
 */
import type { DesktopApp, DesktopWindow, Dialogs, ViewSession } from "@quorvel/desktop";
import type { OsDocumentOwnershipGuard, StableDocumentSource, WorkspaceSavePolicy } from "../../../../machine/index.ts";
import type { Theme } from "../../../../pptx-runtime/contract/index.ts";
import type { NodeSlidesRenderResources } from "../../../../pptx-runtime/host-services/index.ts";
import type { LivePptxMcpServerHandle, OpenedCopyAccess } from "../../../../pptx-runtime/mcp/index.ts";
import type { SlidesApiService } from "../../../../pptx-runtime/page-service/index.ts";
import type { Generations } from "../../../../pptx-runtime/persistence/index.ts";
import type { NativeSlidesWorkspace, QuiesceStatus } from "../../../../pptx-runtime/workspace/index.ts";
import type { FontScale, Installation, ShutdownSequence, ShutdownStep } from "../../../base/index.ts";
import type { RecentFiles } from "../../../editor-surface/index.ts";
import type {
  ModelLender,
  PptxAiHost,
  PptxAttachmentBroker,
  PptxConversationStore,
  PptxGeneratedPageBroker,
} from "../../ai/index.ts";
import type {
  NativeSlidesIpcRouter,
  PptxResourceStreamBroker,
  RendererLocationPolicy,
  ViewPictures,
  WebContentsRegistry,
} from "../../ipc/index.ts";
import type { EarlierVersion } from "../autosave/earlier-version.ts";
import type { AutoSaveState, RecoveryCheckpointState } from "../autosave/timing.ts";
import type { PptxDisplayCaptureBroker } from "../capture/grants.ts";
import type { SlidesClipboard } from "../clipboard/slides-clipboard.ts";
import type { PptxReloadCoordinator } from "../editors/reload-coordinator.ts";
import type { PptxTrustedInputBroker } from "../input/trusted-input.ts";
import type { PptxMediaUtilitySupervisor } from "../media/supervisor.ts";
import type { PptxMediaProtocolBroker } from "../playback/media-broker.ts";
import type { PptxUiPreferenceStore } from "../preferences/ui-preference-store.ts";
import type { PptxPresentationCoordinator } from "../show/coordinator.ts";
import type { PptOpenGrantBroker } from "../surface/open-grants.ts";
import type { Editor } from "./editor.ts";
import type { HostedEditor } from "./hosted.ts";
import type { PresenterShow } from "./show.ts";

/** The name under which the editing page and its bridge script are built. */
export const SLIDES_PAGE = "slides";

export interface SlidesHostOptions {
  /** The running app. All files of the host are in its user-data folder. */
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "version" | "buildFolder">;
  readonly fontScale: FontScale;
  /** The address of the editing page on a development server. */
  readonly devRendererUrl?: string | undefined;
  /** Lends the conversation's models. Absent in a program without conversations. */
  readonly modelLender?: ModelLender;
  readonly showWindow?: boolean;
  readonly dialogs?: HostDialogs;
  /** Called when the last editor was closed while the host isn't shutting down. */
  readonly onLastEditorClosed?: () => void;
}

type HostDialogs = Pick<Dialogs, "showMessageBox" | "showOpenDialog" | "showSaveDialog">;

/** The conversation for which an agent opened a document, and the canonical path of that conversation's workspace. */
export interface SaveOrigin {
  readonly threadId: string;
  readonly workspacePath: string;
}

export interface SlidesHost {
  readonly options: SlidesHostOptions;
  readonly dialogs: HostDialogs;

  readonly workspace: NativeSlidesWorkspace;
  readonly source: StableDocumentSource;
  readonly ownership: OsDocumentOwnershipGuard;
  readonly savePolicy: WorkspaceSavePolicy;
  readonly renderResources: NodeSlidesRenderResources;

  readonly session: ViewSession;
  readonly locationPolicy: RendererLocationPolicy;
  readonly registry: WebContentsRegistry;
  readonly api: SlidesApiService;
  readonly router: NativeSlidesIpcRouter;
  readonly streams: PptxResourceStreamBroker;
  readonly pictures: ViewPictures;

  readonly preferences: PptxUiPreferenceStore;
  readonly recentFiles: RecentFiles;
  readonly trustedInput: PptxTrustedInputBroker;
  /** The inputs that have led to a request to the conversation. Each permits the text that was typed meanwhile. */
  readonly assistantPresses: PptxTrustedInputBroker;
  readonly clipboard: SlidesClipboard;
  readonly displayCapture: PptxDisplayCaptureBroker;
  readonly mediaUtility: PptxMediaUtilitySupervisor;
  readonly reloads: PptxReloadCoordinator<unknown>;
  readonly playback: PptxMediaProtocolBroker;
  readonly presentations: PptxPresentationCoordinator;
  show?: PresenterShow | undefined;

  /** The editors by page id, oldest first. An editor is here until the host has destroyed it. */
  readonly editors: Map<number, Editor>;
  /** The editor that was focused last, or that the person has last opened a document in. */
  lastFocused?: Editor | undefined;
  theme: Theme;

  /** The hosted editors by handle. Each has its page in `editors`, too. */
  readonly hosted: Map<string, HostedEditor>;
  readonly shellWindows: Map<string, DesktopWindow>;
  readonly openGrants: PptOpenGrantBroker;
  /** The digests of used attestations, with the time when each expires. */
  readonly consumedAttestations: Map<string, number>;

  readonly ai: {
    readonly service: PptxAiHost;
    readonly attachments: PptxAttachmentBroker;
    readonly conversations: PptxConversationStore;
    readonly generatedPages: PptxGeneratedPageBroker;
  };
  /** The revision of the AI settings. Pages send it with their AI requests, so that none uses outdated settings. */
  aiSettingsRevision: number;

  agentServer?: LivePptxMcpServerHandle | undefined;
  /** The working copies that are being opened for agents, by canonical path. */
  readonly copyOpenings: Map<string, Promise<OpenedCopyAccess>>;
  /** The save origins by the actor that owns a document's saves. */
  readonly saveOrigins: Map<string, SaveOrigin>;
  /** The time of each thread's latest save receipt. */
  readonly threadSavedAt: Map<string, number>;
  /** The accesses whose documents agents are using. */
  readonly mcpRequestSources: Set<string>;
  /**
   * The secret that is shared with the backend. Empty until the agent server starts; no token is accepted before that.
   */
  processSecret: string;

  readonly generations: Generations;
  /**
   * The timers for autosave and checkpoints, by document. A document only has an entry while it has unsaved changes.
   */
  readonly autoSaveStates: Map<string, AutoSaveState>;
  readonly recoveryCheckpointStates: Map<string, RecoveryCheckpointState>;
  /** The earlier versions of documents' files, which are kept from the first autosave on. */
  readonly earlierVersions: Map<string, EarlierVersion>;
  hasReportedProtectionLost?: boolean;

  phase: "active" | "shutting-down" | "disposed";
  /** The workspace's latest status in the running quit. */
  quiesce?: QuiesceStatus | undefined;
  /** Allows pages to be rebuilt again. Set from the beginning of a quit until it is cancelled or complete. */
  releaseReloads?: (() => void) | undefined;
  readonly shutdownSequence: ShutdownSequence;
  /** The services that the shutdown stops, in this order, between closing the workspace and releasing the locks. */
  readonly services: ShutdownStep[];
}

export function assertActive({ phase }: SlidesHost): void {
  if (phase === "disposed") throw new Error("The native Slides host is disposed");
}
