import {
  type AttachmentBlock,
  attachmentsOf,
  type ChatMessage,
  displayBlocksOf,
  opensExchange,
  type Send,
} from "../../../shared/conversation/index.ts";
import { LruCache } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { editorsOpening, inView } from "./in-view.ts";
import { catchUp } from "./rooms.ts";
import { t } from "./texts.ts";
import { withMessage, withoutOutgoing } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

export interface OutgoingMessage extends Omit<Send, "idempotencyKey" | "attachments"> {
  /** Callers set their own key for what must be said only once, such as the answer to a choice. */
  readonly idempotencyKey?: string;
  readonly attachments?: AttachmentBlock[];
}

/**
 * For each thread, a message that failed to be sent but may have arrived. It is sent again under the same key, so that
 * it can't count twice.
 */
const doubtful = new Map<string, { readonly said: string; readonly idempotencyKey: string }>();

/**
 * The parts of a message that the history doesn't keep, such as the presentation that it was about, and passwords. By
 * the message's key.
 */
const besidesHistory = new LruCache<
  string,
  Pick<OutgoingMessage, "pptxSurface" | "toolVisibilityProfile" | "pptxTranslation" | "secrets" | "slides" | "inView">
>(20);

export const besidesOf = ({ extra }: ChatMessage) => besidesHistory.get(extra?.idempotencyKey ?? "");

/** Whether the backend has the message that was sent with this key. */
async function hasArrived(id: string, key: string): Promise<boolean> {
  const params = { id };
  const [{ queue }, { messages }] = await Promise.all([
    callBackend("getQueue", { params }),
    callBackend("listMessages", { params }),
  ]);
  return [...queue, ...messages.map(({ extra }) => extra)].some((sent) => sent?.idempotencyKey === key);
}

export type SendOutcome = "accepted" | "refused" | "unknown";

/**
 * Sends a message, which joins the queue while a turn runs. Gives whether the backend took it; if it didn't, the person
 * has been told why.
 */
export async function sendThreadMessage(threadId: string, message: OutgoingMessage): Promise<boolean> {
  return (await trySending(threadId, message)) === "accepted";
}

export async function trySending(threadId: string, message: OutgoingMessage): Promise<SendOutcome> {
  // These two may differ when the same message is sent again: its question may be settled by then, and the picture of
  // its subject drawn anew.
  const said = JSON.stringify({ ...message, answers: undefined, displayContentBlocks: undefined });
  const earlier = doubtful.get(threadId);
  const isRepeat = earlier?.said === said;
  if (earlier && !isRepeat) {
    // The earlier message may have arrived, and the agent would then get both wordings.
    try {
      if (await hasArrived(threadId, earlier.idempotencyKey)) {
        doubtful.delete(threadId);
        catchUp(threadId);
        toast(t.arrivedText(), { tone: "warning", title: t.arrived(), duration: 8000 });
        return "refused";
      }
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.sendFailed() });
      return "unknown";
    }
  }
  doubtful.delete(threadId);
  const idempotencyKey = isRepeat ? earlier.idempotencyKey : (message.idempotencyKey ?? crypto.randomUUID());
  const hide = isRepeat ? () => {} : showOutgoing(threadId, idempotencyKey, message);
  try {
    const seen = message.inView ?? (await inView(threadId));
    const { pptxSurface, toolVisibilityProfile, pptxTranslation, secrets, slides } = message;
    const besides = { pptxSurface, toolVisibilityProfile, pptxTranslation, secrets, slides, inView: seen };
    besidesHistory.set(idempotencyKey, besides);
    const body = { ...message, inView: seen, idempotencyKey };
    const { message: stored } = await callBackend("sendMessage", { params: { id: threadId }, body });
    if (stored) changeThreadState(threadId, (state) => withMessage(state, stored));
    return "accepted";
  } catch (error) {
    if (!isRefusal(error)) doubtful.set(threadId, { said, idempotencyKey });
    reportErrorToast(error, { fallbackTitle: t.sendFailed() });
    return isRefusal(error) ? "refused" : "unknown";
  } finally {
    hide();
  }
}

/** Shows a message in the thread while it is being sent. The function that this gives takes it away again. */
function showOutgoing(threadId: string, id: string, message: OutgoingMessage): () => void {
  const { content, displayContentBlocks = [], attachments = [] } = message;
  const contentBlocks = [...displayContentBlocks, ...attachments];
  const shown: ChatMessage = { id, type: "user", content, contentBlocks, timestamp: Date.now() };
  changeThreadState(threadId, (state) =>
    state.queue.queue.length > 0 ? state : { ...state, outgoing: [...state.outgoing, shown] },
  );
  return () => changeThreadState(threadId, (state) => withoutOutgoing(state, [shown]));
}

/** Waits for documents that are just opening beside the thread, since the message may be about one of them. */
export async function untilEditorsOpen(threadId: string, message: OutgoingMessage): Promise<void> {
  const opening = editorsOpening(threadId);
  if (!opening) return;
  const hide = showOutgoing(threadId, crypto.randomUUID(), message);
  await opening.finally(hide);
}

/** The question that led to this answer, with all that was sent with it, to be sent once more. */
export function messageAgain(threadId: string, answerId: string): OutgoingMessage | undefined {
  const messages = getThreadState(threadId)?.messages ?? [];
  const answerAt = messages.findIndex(({ id }) => id === answerId);
  const asked = messages.findLast((message, at) => at < answerAt && opensExchange(message));
  if (!asked) return undefined;
  return {
    ...besidesOf(asked),
    content: asked.content,
    agentContent: asked.extra?.agentContent,
    displayContentBlocks: displayBlocksOf(asked),
    attachments: attachmentsOf(asked),
    targetAgentId: asked.extra?.targetAgents?.[0],
    replaces: asked.id,
  };
}

export async function stopTurn(id: string): Promise<void> {
  try {
    await callBackend("stopTurn", { params: { id } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.stopFailed() });
  }
}

/** Whether the backend has refused the request. After any other failure it may have been carried out. */
export function isRefusal(error: unknown): boolean {
  return error instanceof BackendError && error.status >= 400 && error.status < 500 && error.status !== 408;
}
