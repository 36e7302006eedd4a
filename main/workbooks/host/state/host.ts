/**
 * The state that the workbook host's functions share. Each concern is a folder of plain functions over this record, and
 * `native-host.ts` lists them all. Everything runs on one thread and interleaves only at an await, after which a
 * function checks its assumptions again.
 */
import type { DesktopApp, DesktopPage, DesktopWindow, Sender } from "@quorvel/desktop";
import type { SurfaceHandle } from "../../../../shared/surfaces/index.ts";
import type { FactCheckAnswer, WorkbookTheme } from "../../../../shared/workbook/index.ts";
import type { SidecarSupervisor } from "../../../../xlsx-runtime/host/index.ts";
import type { FontScale, Installation, ShutdownSequence } from "../../../base/index.ts";
import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { XlsxClipboard } from "../clipboard/xlsx-clipboard.ts";
import type { XlsxOpenGrantBroker } from "../grants/open-grants.ts";
import type { AgentState } from "./agent-state.ts";
import type { XlsxHostedWorkbook } from "./hosted.ts";
import type { Sheets } from "./sheets.ts";

export interface XlsxHostOptions {
  /** The running app. All files of the host are in its user-data folder. */
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "buildFolder">;
  readonly fontScale: FontScale;
  /** Whether workbooks are in a shell window's page, or each has a window of its own. */
  readonly mode: "embedded" | "independent-window";
  /** The secret shared with the backend, which signs its attestations and authorises its calls. */
  readonly processToken: string;
  /** The address of the workbook's page on a development server. */
  readonly devRendererUrl?: string | undefined;
  /** Called when a thread has become the owner of a workbook. If it throws, the binding is undone. */
  readonly onThreadBound?: (binding: ThreadBound) => void;
  /** The editor behind a surface that an agent names. */
  readonly resolveMcpSurface?: (surface: SurfaceHandle) => HostedEditorIdentity | undefined;
  /** Passes a fact check on to the conversation. */
  readonly onFactCheck?: (source: XlsxFactCheckSource) => Promise<FactCheckAnswer>;
}

export interface ThreadBound {
  readonly identity: HostedEditorIdentity;
  readonly host: string;
  readonly threadId: string;
}

export interface XlsxFactCheckSource {
  readonly requestId: string;
  readonly threadId: string;
  readonly workbookSessionId: string;
  readonly rendererEpoch: number;
  readonly title: string;
  readonly identity: HostedEditorIdentity;
}

export interface WorkbookHost {
  readonly options: XlsxHostOptions;
  /** The workbooks by handle, in the order in which they were opened. One is only removed when its page has gone. */
  readonly hosted: Map<string, XlsxHostedWorkbook>;
  readonly shellWindows: Map<string, DesktopWindow>;
  readonly openGrants: XlsxOpenGrantBroker;
  /** The digests of used attestations, with the time when each expires. */
  readonly consumedAttestations: Map<string, number>;
  readonly clipboard: XlsxClipboard<Sender<DesktopPage>>;
  /** When each page's user last clicked something that may ask for a fact check. */
  readonly factCheckInputs: Map<number, number>;
  readonly agents: AgentState;
  readonly recoveryRoot: string;
  /** The queues of captures by workbook session. Each is only here while it has work. */
  readonly recoveryCaptures: Map<string, Promise<unknown>>;

  readonly sheets: Sheets;
  theme: WorkbookTheme;
  /** Follows the system's settings. Set from the first workbook on. */
  followsSystem?: Promise<void>;
  /** The supervisor of the sidecar. Set while the host runs. */
  supervisor?: SidecarSupervisor | undefined;
  /** The process has been told to end. Nothing more is opened unless that is cancelled. */
  signalRequested: boolean;
  /** A quit is under way, and no new work is admitted. */
  quitPaused: boolean;
  /** Every workbook has accepted its close, and the stop can't be cancelled any more. */
  stopCommitted: boolean;
  stopping?: Promise<void> | undefined;
  readonly shutdownSequence: ShutdownSequence;
  /** Ends the host's subscriptions. */
  readonly subscriptions: (() => void)[];
}

export function requireSupervisor({ supervisor }: WorkbookHost): SidecarSupervisor {
  if (!supervisor) throw new Error("XlsxNativeHost is not started");
  return supervisor;
}

/** Throws if nothing new may begin. */
export function assertActive(host: WorkbookHost): void {
  requireSupervisor(host);
  if (host.stopping || host.quitPaused) throw new Error("XLSX_SURFACE_UNAVAILABLE: host is stopping");
}
