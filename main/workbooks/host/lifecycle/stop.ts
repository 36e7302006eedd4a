/**
 * Stops the host, either regularly or after a crash of the browser. People can refuse a regular stop until all
 * workbooks have agreed.
 */
import { ended } from "../../../../shared/index.ts";
import type { CloseDecision } from "../../../../xlsx-runtime/host/index.ts";
import { CommittedShutdownError, type ShutdownStep } from "../../../base/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import { releaseReclaim } from "../reclaim/attempt.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";
import { showAgain } from "../surface/opened-again.ts";
import { placeView } from "../surface/place-view.ts";
import { destroyHostedEditor } from "../surface/release.ts";

/** Admits no new work because of a quit. Closes that are under way can still save, or be cancelled. */
export function pauseForQuit(host: WorkbookHost): void {
  host.quitPaused = true;
}

export function resumeAfterQuitCancellation(host: WorkbookHost): void {
  if (host.stopCommitted || host.shutdownSequence.irreversible) {
    throw new CommittedShutdownError(new Error("Xlsx committed cleanup must be retried"));
  }
  host.quitPaused = false;
  // A quit after a signal can be refused like any other, and the program then goes on.
  if (!host.signalRequested) return;
  host.signalRequested = false;
  host.sheets.markSheetsShuttingDown(false);
}

/** Notes that the process has been told to end, so that nothing more is opened. */
export function markShuttingDown(host: WorkbookHost): void {
  host.signalRequested = true;
  host.openGrants.clear();
  if (host.supervisor) host.sheets.markSheetsShuttingDown();
}

export async function unsavedNames({ hosted, sheets }: WorkbookHost): Promise<string[]> {
  const all = [...hosted.values()].map(async ({ page, display }) =>
    (await sheets.hasUnsavedSheets(page)) ? display.title : [],
  );
  return (await Promise.all(all)).flat();
}

/**
 * Stops the host. After a `CommittedShutdownError`, another call finishes the rest. Without a decision, each unsaved
 * workbook asks its user.
 */
export function stop(host: WorkbookHost, decision?: CloseDecision): Promise<void> {
  host.stopping ??= runStop(host, decision).finally(() => {
    host.stopping = undefined;
  });
  return host.stopping;
}

async function runStop(host: WorkbookHost, decision?: CloseDecision): Promise<void> {
  pauseForQuit(host);
  if (!host.supervisor) return;
  const closing = { close: () => closeWorkbooks(host, decision), isCommitted: () => host.stopCommitted };
  try {
    await host.shutdownSequence.run("xlsx-stop", closing, stopSteps(host));
  } catch (error) {
    if (!host.shutdownSequence.irreversible) host.quitPaused = false;
    throw error;
  }
}

/** Closes the workbooks one after another. All stay open until the last has agreed. */
async function closeWorkbooks(host: WorkbookHost, decision?: CloseDecision): Promise<void> {
  for (const hosted of [...host.hosted.values()]) {
    const { reclaiming, page, identity } = hosted;
    if (reclaiming?.finishing) await ended(reclaiming.finishing);
    if (hosted.accessClosed || page.isDestroyed) continue;
    if (reclaiming) await releaseReclaim(host, identity);
    if (!(await askToClose(host, hosted, decision))) throw new Error("Xlsx window close was cancelled");
  }
  host.stopCommitted = true;
  for (const hosted of host.hosted.values()) hosted.accessClosed = true;
}

/**
 * Asks a workbook to close. It is shown, so that the person sees what the question is about; besides, a hidden page
 * draws nothing, for which a save may have to wait.
 */
async function askToClose(
  { sheets }: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  decision?: CloseDecision,
): Promise<boolean> {
  const { visible, cutouts } = hosted;
  const show = (state: Pick<XlsxHostedWorkbook, "visible" | "cutouts">) => placeView(Object.assign(hosted, state));
  if (hosted.resident.state !== "clean" || (await sheets.hasUnsavedSheets(hosted.page))) {
    // Another document may be in front.
    hosted.view?.raise();
    show({ visible: true, cutouts: [] });
  }
  const mayClose = await sheets.requestSheetsClose(hosted.page, hosted.window, decision);
  show({ visible, cutouts });
  // The workbook stays in front, since it shows why it couldn't be saved.
  if (!mayClose) showAgain(hosted);
  return mayClose;
}

function stopSteps(host: WorkbookHost): ShutdownStep[] {
  return [
    { key: "views", run: () => closeViews(host) },
    {
      key: "ipc",
      run() {
        host.openGrants.clear();
        for (const unsubscribe of host.subscriptions.splice(0).reverse()) unsubscribe();
      },
    },
    {
      key: "supervisor",
      async run() {
        await host.supervisor?.stop();
        host.supervisor = undefined;
      },
    },
  ];
}

async function closeViews(host: WorkbookHost): Promise<void> {
  for (const hosted of [...host.hosted.values()]) {
    invalidateAgentRuntime(host, hosted, "Xlsx agent host stopped");
    await destroyHostedEditor(host, hosted.identity);
  }
}

/** Ends the host after its pages have gone, when nobody can be asked. Unsaved changes are in the pages' recovery copies. */
export async function abandon(host: WorkbookHost): Promise<void> {
  host.stopCommitted = true;
  pauseForQuit(host);
  for (const { run } of stopSteps(host)) await ended(Promise.resolve().then(run));
}
