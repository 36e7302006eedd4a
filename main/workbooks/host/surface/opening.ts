import { randomBytes } from "node:crypto";
import type { DesktopPage, DesktopView, DesktopWindow } from "@quorvel/desktop";
import { fileNameOf, WORKBOOK_EXTENSIONS, withDeadline } from "../../../../shared/index.ts";
import type { HostedEditorSnapshot } from "../../../../shared/surfaces/index.ts";
import {
  type CanMove,
  type HostedEditorOpenRequest,
  hostedSnapshot,
  newHosted,
} from "../../../editor-surface/index.ts";
import { newAgentCapability } from "../agents/fence.ts";
import { giveToThread } from "../agents/threads.ts";
import { resolveAttestedFile } from "../grants/attested-files.ts";
import { followSystem } from "../lifecycle/surroundings.ts";
import { assertActive, requireSupervisor, type WorkbookHost } from "../state/host.ts";
import { send, type XlsxHostedWorkbook } from "../state/hosted.ts";
import { awaitHandshake, sendAgentHandshake } from "./handshake.ts";
import { listenToPage } from "./listeners.ts";
import { prepareNextView, QUIET_MS, takeView } from "./next-view.ts";
import { findWorkbookOf } from "./opened-again.ts";
import { destroyHostedEditor } from "./release.ts";

interface Source {
  /** The file's path. Absent for a new workbook. */
  readonly path?: string | undefined;
  readonly threadId?: string | undefined;
}

const FILE_MS = 10_000;

const randomId = (prefix: string) => `${prefix}:${randomBytes(18).toString("base64url")}`;

/**
 * Issues a grant for a path that the system has handed over or the person has chosen. Pages and agents can't call this.
 */
export async function issueHostedOpenGrant(host: WorkbookHost, filePath: string, isChosen = false): Promise<string> {
  assertActive(host);
  if (host.signalRequested) throw new Error("XLSX_OPEN_SHUTTING_DOWN");
  return host.openGrants.issue(filePath, isChosen ? WORKBOOK_EXTENSIONS.map((one) => `.${one}`) : undefined);
}

export function revokeHostedOpenGrant({ openGrants }: WorkbookHost, grantId: string): void {
  openGrants.revoke(grantId);
}

/** Creates an editor. Resolves when the page is ready and has its file, of which it may still be loading the rest. */
export async function createHostedEditor(
  host: WorkbookHost,
  request: HostedEditorOpenRequest,
  shellKey: string,
  canMove: CanMove,
): Promise<HostedEditorSnapshot> {
  assertActive(host);
  followSystem(host);
  const { path, threadId } = await resolveSource(host, request);
  // A workbook serves one thread only, so one that another thread has open moves, with its unsaved changes. Where it
  // can't, both stay open, and a save asks before it overwrites the other.
  const earlier = path === undefined ? undefined : await findWorkbookOf(host, path);
  if (earlier && canMove(earlier.identity)) {
    giveToThread(host, earlier, threadId);
    return hostedSnapshot(earlier);
  }
  const seat = await makeSeat(host, shellKey, path);
  const { page } = seat.view ?? seat.window;
  const title = path === undefined ? "未命名工作簿" : fileNameOf(path);
  const hosted: XlsxHostedWorkbook = {
    ...newHosted(randomId("xlsx"), { title, path }),
    ...seat,
    page,
    host: shellKey,
    filePath: path,
    ownerThreadId: threadId,
    workbookSessionId: randomId("xlsx-workbook"),
    rendererEpoch: 1,
    agentCapability: newAgentCapability(),
    agentEpochInvalidated: false,
    revision: 0,
    sidecarEpoch: 0,
    resyncGeneration: 0,
    resident: { state: "unknown", busy: true, activityRevision: 0, lastActivityAt: Date.now() },
    externalRevision: 0,
    accessClosed: false,
    crashRecoveryUsed: false,
    subscriptions: [],
  };
  host.hosted.set(hosted.identity.handle, hosted);
  listenToPage(host, hosted);
  host.sheets.registerSheetsWorkbookSession(page, hosted.workbookSessionId);
  requireSupervisor(host).registerWorkbookSession(hosted.workbookSessionId);
  // A page that was started ahead of time has missed the changes since then.
  send(hosted, "themeChanged", host.theme);
  sendAgentHandshake(hosted);
  try {
    await Promise.all([awaitHandshake(host, hosted), path !== undefined && awaitFile(host, page)]);
    if (seat.view) prepareNextView(host, seat.window, QUIET_MS.afterOpening);
    return hostedSnapshot(hosted);
  } catch (error) {
    // Nobody else knows this editor yet, so nobody else could close it.
    await destroyHostedEditor(host, hosted.identity);
    throw error;
  }
}

/**
 * Waits for the file. One that can't be opened ends the editor with an error that tells the reason. A large file may
 * still be loading when the editor is shown.
 */
function awaitFile({ sheets }: WorkbookHost, page: DesktopPage): Promise<void> {
  return withDeadline(sheets.untilSheetsViewHasFile(page), FILE_MS, () => {});
}

async function resolveSource(host: WorkbookHost, request: HostedEditorOpenRequest): Promise<Source> {
  const isEmbedded = host.options.mode === "embedded";
  if (request.source === "untitled") return {};
  if (request.source === "artifact-attestation" && isEmbedded) return resolveAttestedFile(host, request.attestation);
  if (request.source === "open-grant" && request.grantId) {
    const path = await host.openGrants.consume(request.grantId);
    if (host.signalRequested) throw new Error("XLSX_OPEN_SHUTTING_DOWN");
    return { path };
  }
  throw new Error(`Xlsx hosted editor source '${request.source}' is not wired in this host`);
}

async function makeSeat(
  host: WorkbookHost,
  shellKey: string,
  path: string | undefined,
): Promise<{ window: DesktopWindow; view: DesktopView | undefined }> {
  const { options, sheets, shellWindows } = host;
  if (options.mode === "independent-window") {
    return { window: await sheets.createSheetsWindow(path), view: undefined };
  }
  const window = shellWindows.get(shellKey);
  if (!window || window.isDestroyed) throw new Error("XLSX shell host window is unavailable");
  const view = takeView(host, window);
  sheets.queueWorkbookForView(view.page, path);
  return { window, view };
}
