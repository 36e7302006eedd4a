import {
  type AttachmentBlock,
  attachmentsOf,
  type ChatMessage,
  opensExchange,
  type Send,
} from "../../../shared/conversation/index.ts";
import { LruCache } from "../../../shared/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { inView } from "./in-view.ts";
import { t } from "./texts.ts";
import { withMessage, withoutOutgoing } from "./thread-state.ts";
import { changeThreadState, getThreadState } from "./thread-store.ts";

export interface OutgoingMessage extends Omit<Send, "idempotencyKey" | "attachments"> {
  /** A key of its own is for what must be said only once, such as the answer to a choice. */
  readonly idempotencyKey?: string;
  readonly attachments?: AttachmentBlock[];
}

/** For each thread, a send that may have arrived though it failed. Sent again under its key, it can't count twice. */
const doubtful = new Map<string, { readonly said: string; readonly idempotencyKey: string }>();

/** What the history doesn't keep of a message, by its key: the presentation that it was about, and passwords. */
const besidesHistory = new LruCache<
  string,
  Pick<OutgoingMessage, "pptxSurface" | "toolVisibilityProfile" | "pptxTranslation" | "secrets" | "slides" | "inView">
>(20);

export type SendOutcome = "accepted" | "refused" | "unknown";

/** While a turn runs, the message joins the queue. Answers whether the backend took it, and has said why if not. */
export async function sendThreadMessage(threadId: string, message: OutgoingMessage): Promise<boolean> {
  return (await trySending(threadId, message)) === "accepted";
}

export async function trySending(threadId: string, message: OutgoingMessage): Promise<SendOutcome> {
  // By the second time the question that it answers may be settled.
  const said = JSON.stringify({ ...message, answers: undefined });
  const earlier = doubtful.get(threadId);
  doubtful.delete(threadId);
  const isRepeat = earlier?.said === said;
  const idempotencyKey = isRepeat ? earlier.idempotencyKey : (message.idempotencyKey ?? crypto.randomUUID());
  const { content, displayContentBlocks = [], attachments = [] } = message;
  const contentBlocks = [...displayContentBlocks, ...attachments];
  const shown: ChatMessage = { id: idempotencyKey, type: "user", content, contentBlocks, timestamp: Date.now() };
  changeThreadState(threadId, (state) =>
    state.queue.queue.length > 0 || isRepeat ? state : { ...state, outgoing: [...state.outgoing, shown] },
  );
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
    changeThreadState(threadId, (state) => withoutOutgoing(state, [shown]));
  }
}

/** The message that began the last turn, to be sent once more with all that it carried. */
export function lastMessageAgain(threadId: string): OutgoingMessage | undefined {
  const last = getThreadState(threadId)?.messages.findLast(opensExchange);
  if (!last) return undefined;
  return {
    ...besidesHistory.get(last.extra?.idempotencyKey ?? ""),
    content: last.content,
    agentContent: last.extra?.agentContent,
    displayContentBlocks: last.contentBlocks?.filter((block) => block.type === "text"),
    attachments: attachmentsOf(last),
    targetAgentId: last.extra?.targetAgents?.[0],
    replaces: last.id,
  };
}

export async function stopTurn(id: string): Promise<void> {
  try {
    await callBackend("stopTurn", { params: { id } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.stopFailed() });
  }
}

/** The backend has said no. After any other failure a request may have counted. */
export function isRefusal(error: unknown): boolean {
  return error instanceof BackendError && error.status >= 400 && error.status < 500 && error.status !== 408;
}
