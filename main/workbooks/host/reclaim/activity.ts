/** Finds out whether a workbook is in use, as far as the page and the host know. */
import { randomUUID } from "node:crypto";
import { pause, runUnobserved, withDeadline } from "../../../../shared/index.ts";
import {
  isSameSaveSource,
  type ResidentCloseReply,
  type ResidentCloseRequest,
} from "../../../../shared/workbook/index.ts";
import { changeDisplay, type HostedEditorActivity, type HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import { isReady, isRegistered, requireHosted, type XlsxHostedWorkbook } from "../state/hosted.ts";

/**
 * How long a workbook must be quiet before its page is asked: the page searches the whole workbook for changes, which
 * must not delay typing.
 */
const QUIET_MS = 500;

/** How long to wait before a busy page is asked again. It can't tell itself when it will be able to answer. */
const ASK_AGAIN_MS = 2000;

/**
 * How long to wait for a workbook that has to make room for another one. Otherwise people are told to close one
 * themselves, so a busy computer gets some time.
 */
const SETTLE_MS = 15_000;
const SETTLE_STEP_MS = 100;

/** Notes activity in a workbook. The page's last answer is outdated then, and it is asked again. */
export function touch(host: WorkbookHost, hosted: XlsxHostedWorkbook, { isOutside = true } = {}): void {
  const { resident } = hosted;
  resident.activityRevision++;
  if (isOutside) {
    hosted.externalRevision++;
    resident.lastActivityAt = Date.now();
  }
  resident.state = "unknown";
  resident.busy = true;
  resident.attemptId = undefined;
  observeLater(host, hosted, QUIET_MS);
}

function observeLater(host: WorkbookHost, hosted: XlsxHostedWorkbook, delayMs: number): void {
  const { activityRevision } = hosted.resident;
  // Later activity schedules its own question.
  const observe = () => hosted.resident.activityRevision === activityRevision && observeResident(host, hosted);
  setTimeout(observe, delayMs).unref();
}

function canObserve(host: WorkbookHost, hosted: XlsxHostedWorkbook): boolean {
  const { reclaiming, accessClosed } = hosted;
  return host.supervisor !== undefined && isRegistered(host, hosted) && !reclaiming && !accessClosed && isReady(hosted);
}

/** The state that must not change while the page is being asked. */
function stateOf({ page, identity, rendererEpoch, sidecarEpoch, resyncGeneration, resident }: XlsxHostedWorkbook) {
  const { activityRevision, attemptId } = resident;
  const epochs = [identity.generation, rendererEpoch, sidecarEpoch, resyncGeneration];
  return [page.frameId, ...epochs, activityRevision, attemptId].join();
}

/** Asks the page whether it has unsaved changes, and again until it can tell. Never fails. */
export async function observeResident(host: WorkbookHost, hosted: XlsxHostedWorkbook): Promise<void> {
  if (!canObserve(host, hosted)) return;
  await askForState(host, hosted);
  if (!hosted.resident.busy) return;
  runUnobserved(() => showKnownChanges(host, hosted));
  observeLater(host, hosted, ASK_AGAIN_MS);
}

/**
 * Marks a workbook as changed before its page can tell. The page is hardly ever idle while a person types one cell
 * after another, or while it loads a restored workbook.
 */
function showKnownChanges(host: WorkbookHost, hosted: XlsxHostedWorkbook): void {
  if (!canObserve(host, hosted) || hosted.display.dirty) return;
  if (host.sheets.hasReportedSheetsChanges(hosted.page)) changeDisplay(hosted, { dirty: true });
}

/** Asks the page of a workbook that was just used, without waiting until it has been quiet for a while. */
export async function settleHostedEditor(host: WorkbookHost, identity: HostedEditorIdentity): Promise<void> {
  const hosted = requireHosted(host, identity);
  for (const deadline = Date.now() + SETTLE_MS; canObserve(host, hosted); await pause(SETTLE_STEP_MS)) {
    // A page that computes for long doesn't answer either.
    await withDeadline(askForState(host, hosted), deadline - Date.now(), () => {});
    if (!hosted.resident.busy || Date.now() >= deadline) return;
  }
}

async function askForState(host: WorkbookHost, hosted: XlsxHostedWorkbook): Promise<void> {
  const { sheets } = host;
  const { page, resident } = hosted;
  const attemptId = randomUUID();
  resident.attemptId = attemptId;
  const asked = stateOf(hosted);
  try {
    const source = sheets.getSheetsResidentSource(page, hosted);
    const request: ResidentCloseRequest = { protocolVersion: 1, attemptId, phase: "status", source };
    const reply = await sheets.requestSheetsResidentPhase(page, request);
    if (!canObserve(host, hosted) || stateOf(hosted) !== asked) return;
    if (!isAnswerTo(request, reply) || reply.receipt) return;
    if (!isSameSaveSource(sheets.getSheetsResidentSource(page, hosted), source)) return;
    adopt(host, hosted, reply);
  } catch {
    // The answer stays unknown.
  }
}

export function isAnswerTo(request: ResidentCloseRequest, reply: ResidentCloseReply): boolean {
  const { phase, attemptId, source } = request;
  return reply.phase === phase && reply.attemptId === attemptId && isSameSaveSource(reply.source, source);
}

function adopt({ sheets }: WorkbookHost, hosted: XlsxHostedWorkbook, { state }: ResidentCloseReply): void {
  const { page, resident, display } = hosted;
  const activity = sheets.getSheetsResidentActivity(page, sheets.getSheetsResidentSource(page, hosted));
  resident.state = state;
  const isKnown = state === "clean" || state === "dirty";
  resident.busy = !activity.ready || activity.busy || !isKnown;
  if (resident.busy) return;
  const isSettled = display.documentState !== "conflict" && display.documentState !== "quarantined";
  const path = sheets.getSheetsWorkbookPath(page);
  changeDisplay(hosted, { path, dirty: state === "dirty", ...(isSettled && { documentState: "ready" }) });
}

/**
 * Tells whether something other than the person is changing the workbook, or has left it in a state that only the page
 * can resolve.
 */
export function hasExternalWork(host: WorkbookHost, hosted: XlsxHostedWorkbook): boolean {
  const { workbookSessionId, accessClosed, pendingFileSessionId, pendingRecovery, uncertainWriteGeneration } = hosted;
  const { pendingRequests, inFlightWrites } = host.agents;
  return (
    accessClosed ||
    !isReady(hosted) ||
    pendingFileSessionId !== undefined ||
    pendingRecovery !== undefined ||
    uncertainWriteGeneration !== undefined ||
    host.recoveryCaptures.has(workbookSessionId) ||
    [...pendingRequests.values()].some(({ request }) => request.workbookSessionId === workbookSessionId) ||
    [...inFlightWrites.values()].some((write) => write.workbookSessionId === workbookSessionId)
  );
}

/** The activity of a workbook. One whose page can't be asked never counts as idle. */
export function getHostedActivity(host: WorkbookHost, identity: HostedEditorIdentity): HostedEditorActivity {
  const hosted = requireHosted(host, identity);
  const { resident, display } = hosted;
  const { busy: isPageBusy, hasTarget } = pageActivity(host, hosted);
  const busy = isPageBusy || resident.busy || hasExternalWork(host, hosted);
  const isKnown = resident.state === "clean" || resident.state === "dirty";
  return {
    lastActivityAt: resident.lastActivityAt,
    busy,
    canAutoClose: !busy && hasTarget && isKnown && display.documentState === "ready",
    isInUse: hosted.page.isInUse,
  };
}

export function pageActivity({ sheets }: WorkbookHost, hosted: XlsxHostedWorkbook) {
  try {
    const source = sheets.getSheetsResidentSource(hosted.page, hosted);
    const { ready, busy, hasTarget, needsSaveAs } = sheets.getSheetsResidentActivity(hosted.page, source);
    return { source, busy: !ready || busy, hasTarget: hasTarget && !needsSaveAs };
  } catch {
    return { source: undefined, busy: true, hasTarget: false };
  }
}
