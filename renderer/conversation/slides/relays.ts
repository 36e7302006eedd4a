/** Handles requests from editors and agents to this page. Each request gets one answer, whichever thread is visible. */
import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import { AsyncMutex, ended, errorMessage } from "../../../shared/index.ts";
import { NO_CONVERSATION, type SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { navigateTo, openThreadId, stopAll, threadPath } from "../base/index.ts";
import { followThread, type OutgoingMessage, setPendingChatInsert } from "../chat/index.ts";
import { subscribeDesktopMessages } from "../desktop/index.ts";
import { addFirstModel, hasNoModel, useModels } from "../models/index.ts";
import { uncoverConversation } from "../panel/index.ts";
import { EDITOR_TEXTS, unaskedOpening } from "../surfaces/index.ts";
import { createThread } from "../threads/index.ts";
import { moveDeckToThread, renameDeckTab, threadOfSurface } from "./deck-tabs.ts";
import { openPptEditor } from "./opening.ts";
import { pickSelection } from "./picked-selection.tsx";
import { buildFactCheckPrompt, buildPresetPrompt, buildSelectionEditPrompt } from "./prompts.ts";
import { selectionBlocks } from "./selection-picture.ts";
import { sendForSurface } from "./sending.ts";
import { control, findSurface, refreshSurfaces, residentHandle } from "./surface-control.ts";
import { t } from "./texts.ts";

const MAX_ERROR_LENGTH = 2000;

async function handlePptxOpenCopyRequest({ requestId, filePath, ...event }: DesktopEvent<"pptx-open-copy">) {
  const threadId = event.threadId ?? openThreadId();
  const answer = { kind: "complete-mcp-open", requestId } as const;
  try {
    if (!threadId) throw new Error("A conversation is required to open its PPTX copy");
    await control({
      ...answer,
      surface: await openPptEditor({ threadId, filePath, ...(await unaskedOpening(threadId)) }),
      error: null,
    });
  } catch (failure) {
    const error = errorMessage(failure).slice(0, MAX_ERROR_LENGTH) || "PPTX opening failed";
    await control({ ...answer, surface: null, error });
  }
}

interface FromEditor {
  readonly requestId: string;
  readonly surface: SurfaceHandle;
}

/**
 * Sends a message from an editor to the thread that owns its surface. For one of the person's own presentations, a new
 * thread is created, and the presentation moves to it. Returns null, or the reason why the message wasn't sent.
 */
async function sendFromEditor({ requestId, surface }: FromEditor, message: OutgoingMessage): Promise<string | null> {
  const { surfaceId } = surface;
  await refreshSurfaces();
  if (residentHandle(surfaceId)?.surfaceEpoch !== surface.surfaceEpoch) return t.switched();
  const owner = threadOfSurface(surfaceId);
  // Without a model, nobody could answer in a new thread. The editor's own assistant uses its own models.
  if (!owner && useModels.getState().models.length === 0) return NO_CONVERSATION;
  const threadId = owner ?? (await createThread()).id;
  if (!owner) followThread(threadId);
  const outcome = await sendForSurface(threadId, surface, { ...message, idempotencyKey: requestId });
  if (!owner && outcome === "accepted") {
    const { path, title } = findSurface(surfaceId) ?? {};
    moveDeckToThread(threadId, surfaceId, path || title || t.untitled());
    navigateTo(threadPath(threadId));
  }
  return { accepted: null, refused: EDITOR_TEXTS.refused(), unknown: EDITOR_TEXTS.unconfirmed() }[outcome];
}

/**
 * Makes requests wait for each other. A second one for the same presentation must find the thread that was created by
 * the first.
 */
const sending = new AsyncMutex();

async function relay(kind: "complete-factcheck" | "complete-translation", from: FromEditor, message: OutgoingMessage) {
  const error = await sending.run(() => sendFromEditor(from, message)).catch(errorMessage);
  await control({ kind, requestId: from.requestId, ok: error === null, error });
}

function sendPptTranslation(request: DesktopEvent<"pptx-ai-preset">) {
  const { prompt, slideIndex, translation } = request;
  return relay("complete-translation", request, {
    content: prompt,
    toolVisibilityProfile: "pptx_translation",
    ...(translation ? { pptxTranslation: translation } : { agentContent: buildPresetPrompt(prompt, slideIndex) }),
  });
}

async function sendSelectionEdit(request: DesktopEvent<"pptx-ai-edit">) {
  const { documentId, edit, surface } = request;
  return relay("complete-factcheck", request, {
    content: edit.instruction,
    displayContentBlocks: await selectionBlocks(surface),
    agentContent: buildSelectionEditPrompt(documentId, edit),
  });
}

/**
 * Moves the focus to the thread's composer, so that the person can write about the selection. For a presentation
 * without a thread, this is refused, since its editor has its own assistant.
 */
async function writeAbout({ requestId, documentId, surface, selection, typed }: DesktopEvent<"pptx-assistant">) {
  const threadId = threadOfSurface(surface.surfaceId);
  const isTaken = threadId !== undefined && threadId === openThreadId() && uncoverConversation();
  if (isTaken) {
    pickSelection(threadId, selection.selectedIds.length > 0 ? { documentId, surface, selection } : undefined);
    setPendingChatInsert({ threadId, text: typed ?? "", isTypedAhead: typed !== undefined });
  }
  await control({ kind: "complete-factcheck", requestId, ok: isTaken, error: isTaken ? null : NO_CONVERSATION });
}

/**
 * Ensures that there is a model for the editor's assistant. If there is none, the person is asked to add one, as in
 * conversations.
 */
async function lendModel({ requestId }: DesktopEvent<"pptx-model">) {
  const ok = !hasNoModel() || (await addFirstModel());
  await control({ kind: "complete-factcheck", requestId, ok, error: null });
}

/** Starts answering requests. If an answer can't be delivered, the request ends by the main process's time limit. */
export function serveRelays(): () => void {
  return stopAll([
    subscribeDesktopMessages("pptx-open-copy", (event) => ended(handlePptxOpenCopyRequest(event))),
    subscribeDesktopMessages("pptx-ai-preset", (event) => ended(sendPptTranslation(event))),
    subscribeDesktopMessages("pptx-factcheck", (event) => {
      const agentContent = buildFactCheckPrompt(event.documentId);
      void ended(relay("complete-factcheck", event, { content: t.factCheck(), agentContent }));
    }),
    subscribeDesktopMessages("pptx-ai-edit", (event) => void ended(sendSelectionEdit(event))),
    subscribeDesktopMessages("pptx-assistant", (event) => void ended(writeAbout(event))),
    subscribeDesktopMessages("pptx-model", (event) => void ended(lendModel(event))),
    subscribeDesktopMessages("pptx-file-switched", ({ threadId, surface, workingPath }) =>
      renameDeckTab(threadId, surface.surfaceId, workingPath),
    ),
  ]);
}
