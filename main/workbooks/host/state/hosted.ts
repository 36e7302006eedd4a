import type { DesktopPage, DesktopView, DesktopWindow } from "@quorvel/desktop";
import { type ResyncedWorkbook, WORKBOOK_CHANNELS, type WorkbookEvent } from "../../../../shared/workbook/index.ts";
import type { HostedEditorIdentity, HostedRecord } from "../../../editor-surface/index.ts";
import type { ResidentCloseExecution, ResidentState } from "../reclaim/records.ts";
import type { RecoveryWrite } from "../recovery/bundles.ts";
import type { WorkbookHost } from "./host.ts";

/**
 * One workbook's page. It keeps its handle and its session id for life. Its generation rises when it opens another file,
 * and then only.
 */
export interface XlsxHostedWorkbook extends HostedRecord {
  readonly workbookSessionId: string;
  readonly page: DesktopPage;
  /** The shell window that it lies in, or its own. */
  readonly window: DesktopWindow;
  /** Absent in a window of its own. */
  readonly view: DesktopView | undefined;
  /** The name of its window among the hosts of surfaces. */
  readonly host: string;
  readonly filePath: string | undefined;
  /** Once a thread owns it, no other can. */
  ownerThreadId: string | undefined;

  /** Rises whenever the agents' work on this page is fenced off. */
  rendererEpoch: number;
  /** What the page shows to prove that it belongs to the present epoch. */
  agentCapability: string;
  /** From the fence until the page has said that it is ready again. */
  agentEpochInvalidated: boolean;
  /** Of the workbook, as the last reply to an agent had it. */
  revision: number;

  sidecarEpoch: number;
  /** Rises with every session that the sidecar lost. */
  resyncGeneration: number;
  /** The generation in which a write was cut off, while nobody knows whether it was applied. */
  uncertainWriteGeneration?: number | undefined;
  /** Another file is open in the page, which has not confirmed it yet. */
  pendingFileSessionId?: string | undefined;

  resident: ResidentState;
  /** Counts what users, agents and the program did, so that a close that began before can tell. */
  externalRevision: number;
  reclaiming?: ResidentCloseExecution | undefined;
  releasedResident?: ResidentCloseExecution | undefined;

  /** Never taken back: whatever is left is to let go of the page. */
  accessClosed: boolean;
  releasing?: Promise<void> | undefined;

  /** What agents wrote on the file as it was then, also what could not be put on disk. */
  agentWrites?: AgentWrites | undefined;
  /** The newest record of them on disk. */
  durableRecovery?: string | undefined;
  /** The same, while it is offered after a crash. */
  recovery?: string | undefined;
  crashRecoveryUsed: boolean;
  pendingRecovery?: PendingRecovery | undefined;
  /** Ends what listens to the page and its window. */
  readonly subscriptions: (() => void)[];
}

interface AgentWrites {
  readonly snapshotSha: string;
  readonly writes: readonly RecoveryWrite[];
  /** When the last of them was made. */
  readonly lastAtMs: number;
}

/** What a page gets that is loaded again after a crash. */
export interface PendingRecovery {
  readonly handle: string;
  readonly workbook: ResyncedWorkbook;
}

export function requireHosted(host: WorkbookHost, { handle, generation }: HostedEditorIdentity): XlsxHostedWorkbook {
  const hosted = host.hosted.get(handle);
  if (hosted?.identity.generation !== generation) throw new Error("Unknown hosted xlsx editor");
  return hosted;
}

export function findByPage({ hosted }: WorkbookHost, pageId: number): XlsxHostedWorkbook | undefined {
  return [...hosted.values()].find(({ page }) => page.id === pageId);
}

export function findBySession({ hosted }: WorkbookHost, workbookSessionId: string): XlsxHostedWorkbook | undefined {
  return [...hosted.values()].find((each) => each.workbookSessionId === workbookSessionId);
}

export function isRegistered({ hosted }: WorkbookHost, workbook: XlsxHostedWorkbook): boolean {
  return hosted.get(workbook.identity.handle) === workbook;
}

/** Guards whatever writes to a workbook or takes hold of it. */
export function assertWritable({ quitPaused }: WorkbookHost, { reclaiming, accessClosed }: XlsxHostedWorkbook): void {
  if (quitPaused || reclaiming || accessClosed) throw new Error("XLSX_SURFACE_UNAVAILABLE: workbook is closing");
}

/** Its page takes requests of agents and of its user. */
export function isReady({ rendererState, agentEpochInvalidated, page }: XlsxHostedWorkbook): boolean {
  return rendererState === "ready" && !agentEpochInvalidated && !page.isDestroyed;
}

/** False when there is no page left to take it. */
export function send({ page }: XlsxHostedWorkbook, event: WorkbookEvent, ...payload: unknown[]): boolean {
  if (page.isDestroyed) return false;
  page.send(WORKBOOK_CHANNELS[event], ...payload);
  return true;
}
