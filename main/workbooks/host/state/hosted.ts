import type { DesktopPage, DesktopView, DesktopWindow } from "@quorvel/desktop";
import { type ResyncedWorkbook, WORKBOOK_CHANNELS, type WorkbookEvent } from "../../../../shared/workbook/index.ts";
import type { HostedEditorIdentity, HostedRecord } from "../../../editor-surface/index.ts";
import type { ResidentCloseExecution, ResidentState } from "../reclaim/records.ts";
import type { RecoveryWrite } from "../recovery/bundles.ts";
import type { WorkbookHost } from "./host.ts";

/**
 * One workbook's page. It keeps its handle and its session id for life. Its generation only rises when it opens another
 * file.
 */
export interface XlsxHostedWorkbook extends HostedRecord {
  readonly workbookSessionId: string;
  readonly page: DesktopPage;
  /** The shell window that contains the workbook, or its own window. */
  readonly window: DesktopWindow;
  /** The workbook's view. Absent if it has a window of its own. */
  readonly view: DesktopView | undefined;
  /** The key of its window among the hosts of surfaces. */
  readonly host: string;
  readonly filePath: string | undefined;
  /** The thread whose agents reach the workbook, until another one opens its file. */
  ownerThreadId: string | undefined;

  /** The epoch of the agents' work on this page. It rises whenever earlier work becomes invalid. */
  rendererEpoch: number;
  /** The page's proof that it belongs to the present epoch. */
  agentCapability: string;
  /** The epoch has been invalidated, and the page hasn't confirmed the new one yet. */
  agentEpochInvalidated: boolean;
  /** The workbook's revision in the last reply to an agent. */
  revision: number;

  sidecarEpoch: number;
  /** Counts the sessions that the sidecar has lost. */
  resyncGeneration: number;
  /** The generation in which a write was interrupted, while nobody knows whether it was applied. */
  uncertainWriteGeneration?: number | undefined;
  /** The session of another file that the page has opened but not confirmed yet. */
  pendingFileSessionId?: string | undefined;

  resident: ResidentState;
  /** Counts the actions of people, agents and the program, by which a close recognises later ones. */
  externalRevision: number;
  reclaiming?: ResidentCloseExecution | undefined;
  releasedResident?: ResidentCloseExecution | undefined;

  /** The workbook is closed for good. At most its page remains to be released. */
  accessClosed: boolean;
  releasing?: Promise<void> | undefined;

  /** The agents' writes since the file was opened, including those that couldn't be stored on disk. */
  agentWrites?: AgentWrites | undefined;
  /** The newest record of these writes on disk. */
  durableRecovery?: string | undefined;
  /** The record that is offered after a crash. */
  recovery?: string | undefined;
  crashRecoveryUsed: boolean;
  pendingRecovery?: PendingRecovery | undefined;
  /** Ends the subscriptions to the page and its window. */
  readonly subscriptions: (() => void)[];
}

interface AgentWrites {
  readonly snapshotSha: string;
  readonly writes: readonly RecoveryWrite[];
  /** When the last write was made. */
  readonly lastAtMs: number;
}

/** The data for a page that is loaded again after a crash. */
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

/** Throws if the workbook takes no writes. */
export function assertWritable({ quitPaused }: WorkbookHost, { reclaiming, accessClosed }: XlsxHostedWorkbook): void {
  if (quitPaused || reclaiming || accessClosed) throw new Error("XLSX_SURFACE_UNAVAILABLE: workbook is closing");
}

/** Tells whether the page takes requests of agents and of its user. */
export function isReady({ rendererState, agentEpochInvalidated, page }: XlsxHostedWorkbook): boolean {
  return rendererState === "ready" && !agentEpochInvalidated && !page.isDestroyed;
}

/** Sends an event to the page. False if the page has gone. */
export function send({ page }: XlsxHostedWorkbook, event: WorkbookEvent, ...payload: unknown[]): boolean {
  if (page.isDestroyed) return false;
  page.send(WORKBOOK_CHANNELS[event], ...payload);
  return true;
}
