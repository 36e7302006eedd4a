/** The requests of views, and their handlers. */
import type { DesktopPage, MessageHub, Unsubscribe } from "@quorvel/desktop";
import { z } from "zod";
import {
  parseFormulaCellsRequest,
  parsePivotRequest,
  parseRangeRequest,
  parseRecalcRequest,
  WORKBOOK_CHANNELS,
  type WorkbookRequest,
  workbookMediaRequestSchema,
} from "../../shared/workbook/index.ts";
import type { SidecarRequest } from "../sidecar/index.ts";
import { listenForCloseSaves, listenForPendingEdits, listenForReportedChanges } from "./closing/guard.ts";
import { listenForCloseReplies, saveForResidentClose, transferForResidentClose } from "./closing/resident-close.ts";
import { uiLang } from "./language.ts";
import { listenForPromptReplies } from "./recovery/prompts.ts";
import { decideSave, getSaveStatus, saveWorkbookHandoff } from "./saving/handoff.ts";
import { saveWorkbookEdits, writeRecoveryCopy } from "./saving/plain.ts";
import { currentSource } from "./saving/source.ts";
import { hasLostFile } from "./saving/targets.ts";
import { abortTransfer, addTransferChunks, beginTransfer } from "./saving/transfers.ts";
import { closeSession, readSession, sessionOf } from "./sessions/calls.ts";
import { requireRuntime, viewOf } from "./state/runtime.ts";
import type { SheetsView } from "./state/view.ts";
import { addAttachmentPaths, attachmentStore, pickAttachments } from "./surroundings/attachments.ts";
import { exportPdf, openExportedPdf } from "./surroundings/pdf.ts";
import { captureSource, listCaptureSources, readLocalImage } from "./surroundings/pictures.ts";
import { renameBlank } from "./views/renaming.ts";
import { queueWorkbook, selectWorkbook } from "./views/selecting.ts";

const EXTERNAL_LINK = /^(https?:\/\/|mailto:)/;

type Handler = (view: SheetsView, ...args: unknown[]) => unknown;

const readRange = read("readRange", parseRangeRequest);

/**
 * The handlers of the engine. The program answers the other requests itself: the clipboard, the theme, and everything
 * about agents.
 */
const HANDLERS: Partial<Record<WorkbookRequest, Handler>> = {
  selectWorkbook: (view, reloadAfterSaveId) => selectWorkbook(view, reloadAfterSaveId),
  async hasQueuedWorkbook(view) {
    await view.purpose.promise;
    return view.queued !== undefined;
  },
  consumeNewBlankWorkbook,
  listRecentWorkbooks: () => requireRuntime().options.listRecentWorkbooks(),
  queueWorkbook: (view, path) => queueWorkbook(view, path),
  readWorkbookRange: readRange,
  readWorkbookRanges: (view, requests) =>
    Promise.all(
      z
        .array(z.unknown())
        .parse(requests)
        .map((request) => readRange(view, request)),
    ),
  readWorkbookFormulas: read("readFormulas", parseFormulaCellsRequest),
  recalcWorkbook: read("recalculate", parseRecalcRequest),
  readWorkbookMedia: read("readMedia", (request) => workbookMediaRequestSchema.parse(request)),
  readPivotDefinition: read("readPivotDefinition", parsePivotRequest),
  closeWorkbook: (view, sessionId) => closeSession(view, sessionOf(view, sessionId)),
  autoRenameWorkbook: renameBlank,

  saveWorkbookEdits,
  writeRecoveryCopy,
  hasLostFile,
  beginSaveEditsTransfer: beginTransfer,
  sendSaveEditsChunk: addTransferChunks,
  abortSaveEditsTransfer: abortTransfer,
  getSaveHandoffSource: currentSource,
  saveWorkbookHandoff: (view, request) => saveWorkbookHandoff(view, request),
  acceptSavedBaseline: decideSave,
  discardSavedCandidate: decideSave,
  getSaveStatus,
  saveWorkbookForResidentClose: saveForResidentClose,
  transferResidentSaveEdits: transferForResidentClose,

  exportPdf,
  openExportedPdf,
  openExternalLink,
  readLocalImage: (_, request) => readLocalImage(request),
  pickAttachments,
  addAttachmentPaths,
  addPastedImage: ({ page }, bytes, extension) =>
    attachmentStore().addPastedImage(page.id, bytes instanceof ArrayBuffer ? new Uint8Array(bytes) : bytes, extension),
  readAttachment: ({ page }, path, offset, maxCharacters) =>
    attachmentStore().readText(page.id, path, offset, maxCharacters),
  readAttachmentImage: ({ page }, path) => attachmentStore().readImage(page.id, path),
  listCaptureSources: () => listCaptureSources(),
  captureSource,

  getLanguage: () => uiLang(),
  // The program zooms whole pages, including their controls.
  getUiScale: () => 1,
};

export function registerRequests(messages: MessageHub<DesktopPage>): Unsubscribe[] {
  const handlers = Object.entries(HANDLERS) as [WorkbookRequest, Handler][];
  return [
    ...handlers.map(([name, handle]) =>
      messages.handle(WORKBOOK_CHANNELS[name], ({ page }, ...args) => answer(viewOf(page), handle, args)),
    ),
    listenForPromptReplies(messages),
    listenForCloseSaves(messages),
    listenForCloseReplies(messages),
    listenForPendingEdits(messages),
    listenForReportedChanges(messages),
  ];
}

async function answer(view: SheetsView, handle: Handler, args: unknown[]): Promise<unknown> {
  const { talk } = view;
  talk.requests++;
  try {
    return await handle(view, ...args);
  } finally {
    talk.requests--;
    talk.lastAt = Date.now();
  }
}

type ReadMethod = "readRange" | "readFormulas" | "recalculate" | "readMedia" | "readPivotDefinition";

function read<Method extends ReadMethod>(
  method: Method,
  parse: (request: unknown) => SidecarRequest<Method> & { readonly sessionId: string },
): Handler {
  return (view, given) => {
    const request = parse(given);
    return readSession(sessionOf(view, request.sessionId), method, request);
  };
}

/** The view creates the new workbook itself. */
function consumeNewBlankWorkbook(view: SheetsView): boolean {
  const isWanted = view.queued === "blank";
  if (isWanted) view.queued = undefined;
  return isWanted;
}

async function openExternalLink(_: SheetsView, url: unknown): Promise<void> {
  if (typeof url !== "string" || !EXTERNAL_LINK.test(url))
    throw new Error("Only http(s) and mail links can be opened.");
  const { ok } = await requireRuntime().options.app.system.openExternal(url);
  if (!ok) throw new Error("The link could not be opened.");
}
