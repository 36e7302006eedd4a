/** The host's two ends: the orderly one, which can be refused until every workbook has agreed, and the browser's death. */
import { ended } from "../../../../shared/index.ts";
import type { CloseDecision } from "../../../../xlsx-runtime/host/index.ts";
import { CommittedShutdownError, type ShutdownStep } from "../../../base/index.ts";
import { invalidateAgentRuntime } from "../agents/fence.ts";
import { releaseReclaim } from "../reclaim/attempt.ts";
import type { WorkbookHost } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";
import { placeView } from "../surface/place-view.ts";
import { destroyHostedEditor } from "../surface/release.ts";

/** From now on nothing new begins. A close that is under way can still save, or be called off. */
export function pauseForQuit(host: WorkbookHost): void {
  host.quitPaused = true;
}

export function resumeAfterQuitCancellation(host: WorkbookHost): void {
  if (host.stopCommitted || host.shutdownSequence.irreversible) {
    throw new CommittedShutdownError(new Error("Xlsx committed cleanup must be retried"));
  }
  host.quitPaused = false;
  // A quit that a signal began can be refused like any other, and the program then goes on.
  if (!host.signalRequested) return;
  host.signalRequested = false;
  host.sheets.markSheetsShuttingDown(false);
}

/** The process has been told to end: from now on nothing is opened. */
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

/** After a `CommittedShutdownError` another call does what is left. Without a decision each unsaved workbook asks. */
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

/** One workbook after the other. Until the last has agreed, all stay open. */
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

/** Its user sees what the question is about; and a hidden page draws nothing, which a save may have to wait for. */
async function askToClose(
  { sheets }: WorkbookHost,
  hosted: XlsxHostedWorkbook,
  decision?: CloseDecision,
): Promise<boolean> {
  const { visible, cutouts } = hosted;
  const show = (state: Pick<XlsxHostedWorkbook, "visible" | "cutouts">) => placeView(Object.assign(hosted, state));
  if (hosted.resident.state !== "clean" || (await sheets.hasUnsavedSheets(hosted.page))) {
    // Another document may be in sight.
    hosted.view?.raise();
    show({ visible: true, cutouts: [] });
  }
  const mayClose = await sheets.requestSheetsClose(hosted.page, hosted.window, decision);
  show({ visible, cutouts });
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

/** The pages have gone already, and nobody can be asked. What they had not saved is in their copies. */
export async function abandon(host: WorkbookHost): Promise<void> {
  host.stopCommitted = true;
  pauseForQuit(host);
  for (const { run } of stopSteps(host)) await ended(Promise.resolve().then(run));
}
