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
  /** Callers set their own key if a message must only count once, such as the answer to a choice. */
  readonly idempotencyKey?: string;
  readonly attachments?: AttachmentBlock[];
}

/**
 * For each thread, a message whose request failed, but which the backend may have received. It is sent again with the
 * same key, so that it can't count twice.
 */
const doubtful = new Map<string, { readonly said: string; readonly idempotencyKey: string }>();

/**
 * The parts of recent messages that the history doesn't contain, such as the presentation that a message was about, and
 * passwords. The keys are those of the messages.
 */
const unstoredParts = new LruCache<
  string,
  Pick<OutgoingMessage, "pptxSurface" | "toolVisibilityProfile" | "pptxTranslation" | "secrets" | "slides" | "inView">
>(20);

export const unstoredPartsOf = ({ extra }: ChatMessage) => unstoredParts.get(extra?.idempotencyKey ?? "");

/** Tells whether the backend has received the message with this key. */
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
 * Sends a message. If a turn is running, the message joins the queue. Returns whether the backend has accepted it;
 * otherwise, the person has seen the reason.
 */
export async function sendThreadMessage(threadId: string, message: OutgoingMessage): Promise<boolean> {
  return (await trySending(threadId, message)) === "accepted";
}

export async function trySending(threadId: string, message: OutgoingMessage): Promise<SendOutcome> {
  // A repeated message may differ in these two fields: the question that it answers may be settled by then, and its
  // picture may have been drawn again.
  const said = JSON.stringify({ ...message, answers: undefined, displayContentBlocks: undefined });
  const earlier = doubtful.get(threadId);
  const isRepeat = earlier?.said === said;
  if (earlier && !isRepeat) {
    // The earlier message may have arrived. The agent would then get both versions.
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
    unstoredParts.set(idempotencyKey, besides);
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

/** Shows a message in the thread while it is being sent. Returns a function that removes it. */
function showOutgoing(threadId: string, id: string, message: OutgoingMessage): () => void {
  const { content, displayContentBlocks = [], attachments = [] } = message;
  const contentBlocks = [...displayContentBlocks, ...attachments];
  const shown: ChatMessage = { id, type: "user", content, contentBlocks, timestamp: Date.now() };
  changeThreadState(threadId, (state) =>
    state.queue.queue.length > 0 ? state : { ...state, outgoing: [...state.outgoing, shown] },
  );
  return () => changeThreadState(threadId, (state) => withoutOutgoing(state, [shown]));
}

/** Waits for documents that are opening beside the thread, since the message may be about one of them. */
export async function untilEditorsOpen(threadId: string, message: OutgoingMessage): Promise<void> {
  const opening = editorsOpening(threadId);
  if (!opening) return;
  const hide = showOutgoing(threadId, crypto.randomUUID(), message);
  await opening.finally(hide);
}

/** The question that led to an answer, with everything that was sent with it. It can be sent again. */
export function messageAgain(threadId: string, answerId: string): OutgoingMessage | undefined {
  const messages = getThreadState(threadId)?.messages ?? [];
  const answerAt = messages.findIndex(({ id }) => id === answerId);
  const asked = messages.findLast((message, at) => at < answerAt && opensExchange(message));
  if (!asked) return undefined;
  return {
    ...unstoredPartsOf(asked),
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

/** Tells whether the backend has refused the request. After any other error, the request may have been successful. */
export function isRefusal(error: unknown): boolean {
  return error instanceof BackendError && error.status >= 400 && error.status < 500 && error.status !== 408;
}
