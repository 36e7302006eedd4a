/**
 * What the workbook host's concerns share. Each concern is a folder of plain functions over this record, and
 * `native-host.ts` is their table of contents. Everything runs on one thread and interleaves only where it waits, so a
 * function that has waited looks again at what it relies on.
 */
import type { DesktopApp, DesktopPage, DesktopWindow, Sender } from "@quorvel/desktop";
import type { SurfaceHandle } from "../../../../shared/surfaces/index.ts";
import type { FactCheckAnswer, WorkbookTheme } from "../../../../shared/workbook/index.ts";
import type { SidecarSupervisor } from "../../../../xlsx-runtime/host/index.ts";
import type { FontScale, Installation, ShutdownSequence } from "../../../base/index.ts";
import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { XlsxClipboard } from "../clipboard/xlsx-clipboard.ts";
import type { XlsxOpenGrantBroker } from "../grants/open-grants.ts";
import type { AgentRoad } from "./agent-road.ts";
import type { XlsxHostedWorkbook } from "./hosted.ts";
import type { Sheets } from "./sheets.ts";

export interface XlsxHostOptions {
  /** Started already. Every file of the host lies in its user-data folder. */
  readonly app: DesktopApp;
  readonly installation: Pick<Installation, "buildFolder">;
  readonly fontScale: FontScale;
  /** Workbooks lie in a shell window's page, or each has a window of its own. */
  readonly mode: "embedded" | "independent-window";
  /** Shared with the backend: what its attestations are sealed with, and what its calls carry. */
  readonly processToken: string;
  /** Where a development server has the workbook's page. */
  readonly devRendererUrl?: string | undefined;
  /** A thread now owns the workbook. A refusal takes the binding back. */
  readonly onThreadBound?: (binding: ThreadBound) => void;
  /** The editor behind a surface that an agent names. */
  readonly resolveMcpSurface?: (surface: SurfaceHandle) => HostedEditorIdentity | undefined;
  /** Takes a fact check to the conversation. */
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
  /** By handle, in the order of their opening. A workbook leaves only when its page has gone. */
  readonly hosted: Map<string, XlsxHostedWorkbook>;
  readonly shellWindows: Map<string, DesktopWindow>;
  readonly openGrants: XlsxOpenGrantBroker;
  /** The digests of the attestations that were used, and when each lapses anyway. */
  readonly consumedAttestations: Map<string, number>;
  readonly clipboard: XlsxClipboard<Sender<DesktopPage>>;
  /** By page, when its user last pressed something that may ask for a fact check. */
  readonly factCheckInputs: Map<number, number>;
  readonly agents: AgentRoad;
  readonly recoveryRoot: string;
  /** By workbook session. A queue is here only while it has work. */
  readonly recoveryCaptures: Map<string, Promise<unknown>>;

  readonly sheets: Sheets;
  theme: WorkbookTheme;
  /** From the first workbook on. */
  followsSystem?: Promise<void>;
  /** While the host runs. */
  supervisor?: SidecarSupervisor | undefined;
  /** The process has been told to end: nothing more is opened unless that is called off. */
  signalRequested: boolean;
  /** A quit is under way: no new work is taken. */
  quitPaused: boolean;
  /** Every workbook has accepted its close, and only what is left of the stop can follow. */
  stopCommitted: boolean;
  stopping?: Promise<void> | undefined;
  readonly shutdownSequence: ShutdownSequence;
  /** What ends with the host. */
  readonly subscriptions: (() => void)[];
}

export function requireSupervisor({ supervisor }: WorkbookHost): SidecarSupervisor {
  if (!supervisor) throw new Error("XlsxNativeHost is not started");
  return supervisor;
}

/** Guards whatever begins something new. */
export function assertActive(host: WorkbookHost): void {
  requireSupervisor(host);
  if (host.stopping || host.quitPaused) throw new Error("XLSX_SURFACE_UNAVAILABLE: host is stopping");
}
