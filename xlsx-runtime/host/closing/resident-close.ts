/**
 * Closes a workbook that nobody is looking at. The program leads the view through the phases. This module sends the
 * requests, collects the replies, and remembers what was saved.
 */
import type { DesktopPage, MessageHub, Sender, Unsubscribe } from "@quorvel/desktop";
import { z } from "zod";
import { type Deferred, deferred, ended, withDeadline } from "../../../shared/index.ts";
import {
  pack,
  parseResidentCloseReply,
  parseResidentTransferRequest,
  type ResidentClosePhase,
  type ResidentCloseReply,
  type ResidentCloseRequest,
  type SaveHandoffSource,
  type SaveResult,
  WORKBOOK_CHANNELS,
} from "../../../shared/workbook/index.ts";
import { saveWorkbookHandoff } from "../saving/handoff.ts";
import { sourceOf } from "../saving/source.ts";
import { abortTransfer, addTransferChunks, beginTransfer } from "../saving/transfers.ts";
import { viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

interface ResidentActivity {
  readonly ready: boolean;
  readonly busy: boolean;
  /** Whether there is a file that can be saved in place. */
  readonly hasTarget: boolean;
  readonly needsSaveAs: boolean;
}

const REPLY_MS = 15_000;
const SAVE_MS = 10 * 60_000;

interface PendingReply {
  readonly reply: Deferred<ResidentCloseReply>;
  readonly outcome: Promise<ResidentCloseReply>;
}

/** The expected replies by page, attempt and phase. */
const pendingReplies = new Map<string, PendingReply>();

const keyOf = (page: DesktopPage, { attemptId, phase }: Pick<ResidentCloseRequest, "attemptId" | "phase">) =>
  `${page.id} ${attemptId} ${phase}`;

/** Throws an error if the view doesn't show a workbook with a file. */
export function getSheetsResidentSource(
  page: DesktopPage,
  owner: Pick<SaveHandoffSource, "workbookSessionId" | "rendererEpoch">,
): SaveHandoffSource {
  return sourceOf(viewOf(page), owner);
}

export function getSheetsResidentActivity(page: DesktopPage, source: SaveHandoffSource): ResidentActivity {
  const view = viewOf(page);
  const { bound, work, queued, closing } = view;
  const isShown = bound?.id === source.sessionId && bound.file.sha256 === source.sha256;
  return {
    ready: isShown && !page.isCrashed && !page.isLoading,
    busy: work > 0 || closing !== undefined || queued !== undefined,
    hasTarget: bound?.target !== undefined,
    needsSaveAs: bound?.target === undefined || bound.file.needsSaveAs === true,
  };
}

/** Begins the close, and asks the view to prepare. Until it is released, no other saves are possible. */
export function beginSheetsResidentClose(page: DesktopPage, request: ResidentCloseRequest): void {
  const { attemptId, source } = request;
  const prepared = ask(page, { ...request, phase: "prepare" });
  viewOf(page).backgroundClose = { attemptId, source, prepared };
  // The error is reported to the caller who requests the phase.
  void ended(prepared);
}

export function requestSheetsResidentPhase(
  page: DesktopPage,
  request: ResidentCloseRequest,
): Promise<ResidentCloseReply> {
  const { backgroundClose } = viewOf(page);
  const isPrepared = request.phase === "prepare" && backgroundClose?.attemptId === request.attemptId;
  return isPrepared ? backgroundClose.prepared : ask(page, request);
}

/** Returns control over the workbook to its view, after the view has confirmed. */
export async function releaseSheetsResidentClose(
  page: DesktopPage,
  request: ResidentCloseRequest,
): Promise<ResidentCloseReply> {
  const reply = await ask(page, { ...request, phase: "release" });
  const view = viewOf(page);
  if (reply.state === "released" && view.backgroundClose?.attemptId === request.attemptId)
    view.backgroundClose = undefined;
  return reply;
}

/** The result of the close's save. Undefined if nothing was saved. */
export function inspectSheetsResidentSave(page: DesktopPage, attemptId: string): SaveResult | null {
  const saved = [...viewOf(page).saves.values()].filter((save) => save.attemptId === attemptId);
  return saved.at(-1)?.result ?? null;
}

export function listenForCloseReplies(messages: MessageHub<DesktopPage>): Unsubscribe {
  return messages.on(WORKBOOK_CHANNELS.reportResidentCloseReply, ({ page }: Sender<DesktopPage>, given) => {
    let reply: ResidentCloseReply;
    try {
      reply = parseResidentCloseReply(given);
    } catch {
      // The bridge has already reported the error to the page. The caller gets a timeout.
      return;
    }
    pendingReplies.get(keyOf(page, reply))?.reply.resolve(reply);
  });
}

/** The request itself is validated by the save. */
const saveSchema = z.strictObject({ attemptId: z.string(), request: z.unknown() });

export function saveForResidentClose(view: SheetsView, given: unknown): Promise<SaveResult> {
  const { attemptId, request } = saveSchema.parse(given);
  return saveWorkbookHandoff(view, request, runningClose(view, attemptId));
}

export function transferForResidentClose(view: SheetsView, given: unknown): Promise<void> {
  const { attemptId, kind, request } = parseResidentTransferRequest(given);
  runningClose(view, attemptId);
  if (kind === "begin") return beginTransfer(view, request);
  if (kind === "abort") return abortTransfer(view, request);
  return addTransferChunks(view, { sessionId: request.sessionId, chunks: [pack(request)] });
}

function runningClose({ backgroundClose }: SheetsView, attemptId: string) {
  if (backgroundClose?.attemptId === attemptId) return backgroundClose;
  throw new Error("RESIDENT_SAVE_REJECTED: the save is not that of the running close");
}

function ask(page: DesktopPage, request: ResidentCloseRequest): Promise<ResidentCloseReply> {
  const key = keyOf(page, request);
  const pending = pendingReplies.get(key);
  if (pending) return pending.outcome;
  const reply = deferred<ResidentCloseReply>();
  const subscriptions = (["destroyed", "renderer-gone", "navigated"] as const).map((event) =>
    page.on(event, () => reply.reject(new Error("RESIDENT_VIEW_GONE: the workbook's page has gone"))),
  );
  const answered = withDeadline(reply.promise, deadlineOf(request.phase), () => {
    throw new Error(`RESIDENT_REPLY_TIMEOUT: the workbook's page did not answer the phase ${request.phase}`);
  });
  const outcome = answered.finally(() => {
    for (const unsubscribe of subscriptions) unsubscribe();
    pendingReplies.delete(key);
  });
  pendingReplies.set(key, { reply, outcome });
  page.send(WORKBOOK_CHANNELS.residentCloseRequest, request);
  return outcome;
}

function deadlineOf(phase: ResidentClosePhase): number {
  return phase === "save" ? SAVE_MS : REPLY_MS;
}
