/** Starts the host, which serves the workbooks' pages, and the engine, which opens their files. */
import { join } from "node:path";
import type { DesktopPage, Sender, Unsubscribe } from "@quorvel/desktop";
import { ended, errorMessage } from "../../../../shared/index.ts";
import { WORKBOOK_CHANNELS } from "../../../../shared/workbook/index.ts";
import {
  configureSheetsRuntime,
  registerXlsxFetchImageIpc,
  type SaveOwner,
  SidecarSupervisor,
  setSheetsWorkbookSessionOpenedHook,
  XLSX_HOST_VERSION,
  XlsxAgentIpcRouter,
} from "../../../../xlsx-runtime/host/index.ts";
import { bridgePath, captureStill, pageFolder } from "../../../base/index.ts";
import { emitHosted, recentFilesOf } from "../../../editor-surface/index.ts";
import { PptxAttachmentBroker } from "../../../slides/ai/index.ts";
import { receiveAgentReady } from "../agents/readiness.ts";
import { receiveAgentReply } from "../agents/requests.ts";
import { answerFactCheck, recordFactCheckInput } from "../fact-check/sources.ts";
import { touch } from "../reclaim/activity.ts";
import { captureSavedTarget } from "../recovery/capture.ts";
import { handleSidecarInvalidation } from "../sidecar/resync.ts";
import { confirmWorkbookOpened, onWorkbookSessionOpened } from "../sidecar/switching.ts";
import { requireSupervisor, type WorkbookHost } from "../state/host.ts";
import { findByPage, isReady } from "../state/hosted.ts";
import { logHost } from "../state/log.ts";
import { showAgain } from "../surface/opened-again.ts";
import { destroyHostedEditor } from "../surface/release.ts";

/** The name under which the workbook's page and its bridge script are built. */
const PAGE = "workbook";

export function start(host: WorkbookHost): void {
  if (host.stopCommitted) throw new Error("XlsxNativeHost committed shutdown cannot be restarted");
  if (host.supervisor) return;
  const { app, installation, devRendererUrl } = host.options;
  if (host.signalRequested) host.sheets.markSheetsShuttingDown();
  const supervisor = new SidecarSupervisor({ binaryPath: join(installation.buildFolder, "xlsx-sidecar", "main.js") });
  host.supervisor = supervisor;
  const attachments = new PptxAttachmentBroker(join(app.paths.userData, "xlsx-attachments"));
  host.subscriptions.push(
    () => void ended(attachments.dispose()),
    configureSheetsRuntime({
      app,
      attachments,
      takeStill: (view, kinds) => captureStill(app, view, kinds),
      preloadPath: bridgePath(installation, PAGE),
      rendererUrl: devRendererUrl,
      rendererFile: join(pageFolder(installation, PAGE), "xlsx-native.html"),
      sidecarClient: () => requireSupervisor(host).getRendererClient(),
      resolveSaveOwner: (page) => resolveSaveOwner(host, page),
      onWorkbookSaved: (saved) => captureSavedTarget(host, saved),
      onWorkbookOpenCanceled: (page) => closeUnopened(host, page),
      onWorkbookOpenedAgain(page) {
        const hosted = findByPage(host, page.id);
        if (hosted) showAgain(hosted);
      },
      listRecentWorkbooks: () => recentFilesOf(app, "xlsx").list(),
      log: logHost,
    }),
    registerXlsxFetchImageIpc(),
    serveAgentPages(host),
    supervisor.onInvalidation((event) => handleSidecarInvalidation(host, event)),
    ...serveViews(host),
  );
  setSheetsWorkbookSessionOpenedHook((page, sessionId) => onWorkbookSessionOpened(host, page, sessionId));
  logHost(`host started (host=${XLSX_HOST_VERSION})`);
}

/** Handles the requests that the engine leaves to the host. */
function serveViews(host: WorkbookHost): Unsubscribe[] {
  const { messages } = host.options.app;
  const { clipboard } = host;
  type From = Sender<DesktopPage>;
  return [
    messages.handle(WORKBOOK_CHANNELS.recordClipboardInput, (sender: From) => clipboard.recordInput(sender)),
    messages.handle(WORKBOOK_CHANNELS.readClipboard, (sender: From) => clipboard.read(sender)),
    messages.handle(WORKBOOK_CHANNELS.writeClipboard, (sender: From, content) => clipboard.write(sender, content)),
    messages.on(WORKBOOK_CHANNELS.notifyCopies, ({ page }: From, count) => {
      if (findByPage(host, page.id)) clipboard.recordCopies(page.id, count);
    }),
    messages.handle(WORKBOOK_CHANNELS.recordFactCheckInput, (sender: From) => recordFactCheckInput(host, sender)),
    messages.handle(WORKBOOK_CHANNELS.requestFactCheck, (sender: From, payload) =>
      answerFactCheck(host, sender, payload),
    ),
    messages.handle(WORKBOOK_CHANNELS.getTheme, () => host.theme),
    messages.handle(WORKBOOK_CHANNELS.notifyWorkbookOpened, ({ page }: From, sessionId) =>
      confirmWorkbookOpened(host, page.id, sessionId),
    ),
    messages.on(WORKBOOK_CHANNELS.notifyPendingEdits, ({ page }: From) => {
      const hosted = findByPage(host, page.id);
      // The count itself proves nothing, but what was known of the workbook is outdated.
      if (hosted) touch(host, hosted, { isOutside: !hosted.reclaiming && !hosted.accessClosed });
    }),
  ];
}

function serveAgentPages(host: WorkbookHost): Unsubscribe {
  const router = new XlsxAgentIpcRouter(
    (sender, reply) => receiveAgentReply(host, sender, reply),
    (sender, echo) => receiveAgentReady(host, sender, echo),
  );
  router.register(host.options.app.messages);
  return () => router.dispose();
}

function resolveSaveOwner(host: WorkbookHost, page: DesktopPage): SaveOwner | undefined {
  const hosted = findByPage(host, page.id);
  if (!hosted || page.isDestroyed) return undefined;
  const { workbookSessionId, rendererEpoch, accessClosed } = hosted;
  return { workbookSessionId, rendererEpoch, ready: !accessClosed && isReady(hosted) };
}

function closeUnopened(host: WorkbookHost, page: DesktopPage): void {
  const hosted = findByPage(host, page.id);
  if (!hosted) return;
  destroyHostedEditor(host, hosted.identity).then(
    () => emitHosted(hosted, { kind: "editor-closed" }),
    (error) => logHost(`a workbook that was not opened could not be closed: ${errorMessage(error)}`, "ERROR"),
  );
}
