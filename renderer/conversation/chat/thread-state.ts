/** What the page holds of one thread, and how news from the backend changes it. */
import {
  type ChatMessage,
  type QueueEntry,
  type QueuePauseReason,
  type QueueState,
  type RouteAnswer,
  streamSeq,
} from "../../../shared/conversation/index.ts";

export interface ThreadState {
  /** The end of the history, oldest first. */
  readonly messages: readonly ChatMessage[];
  /** Sent from here, and not yet confirmed. */
  readonly outgoing: readonly ChatMessage[];
  readonly historyStatus: "loading" | "ready" | "failed" | "missing";
  readonly hasMore: boolean;
  readonly olderStatus: "idle" | "loading" | "failed";
  readonly queue: QueueState;
}

type Page = RouteAnswer<"listMessages">;

const IDLE_QUEUE: QueueState = { queue: [], paused: false, activeInvocations: [] };

export const UNREAD_THREAD: ThreadState = {
  messages: [],
  outgoing: [],
  historyStatus: "loading",
  hasMore: false,
  olderStatus: "idle",
  queue: IDLE_QUEUE,
};

export function isRunning({ queue }: ThreadState): boolean {
  return queue.activeInvocations.length > 0;
}

/** Stays the same when an outgoing message gets its id from the backend. */
export function messageKey({ id, extra }: ChatMessage): string {
  return extra?.idempotencyKey ?? id;
}

export function findMessage({ messages }: ThreadState, id: string): ChatMessage | undefined {
  return messages.findLast((message) => message.id === id);
}

/** In the place of an older copy, or else at the end. */
export function withMessage(state: ThreadState, message: ChatMessage): ThreadState {
  const index = state.messages.findLastIndex(({ id }) => id === message.id);
  if (index >= 0) return { ...state, messages: state.messages.with(index, newer(state.messages[index], message)) };
  return withoutOutgoing({ ...state, messages: [...state.messages, message] }, [message]);
}

export function withoutOutgoing(state: ThreadState, settled: readonly ChatMessage[]): ThreadState {
  const outgoing = state.outgoing.filter(({ id }) => !settled.some((message) => messageKey(message) === id));
  return outgoing.length === state.outgoing.length ? state : { ...state, outgoing };
}

/**
 * The page says what lies at the end of the history, and in which order. Only what came in since it was asked for, when
 * `known` were the messages at hand, can be later. What lies before it is kept if the two meet.
 */
export function withNewestPage(state: ThreadState, page: Page, known: readonly ChatMessage[]): ThreadState {
  const held = new Map(state.messages.map((message) => [message.id, message]));
  const paged = new Set(page.messages.map(({ id }) => id));
  const knownIds = new Set(known.map(({ id }) => id));
  const meeting = Math.max(
    0,
    state.messages.findIndex(({ id }) => id === page.messages[0]?.id),
  );
  const earlier = state.messages.slice(0, meeting).filter(({ id }) => !paged.has(id));
  const later = state.messages.slice(meeting).filter(({ id }) => !paged.has(id) && !knownIds.has(id));
  const messages = [...earlier, ...page.messages.map((message) => newer(held.get(message.id), message)), ...later];
  const hasMore = earlier.length > 0 ? state.hasMore : page.hasMore;
  return withoutOutgoing({ ...state, messages, hasMore, historyStatus: "ready" }, page.messages);
}

/** `before` is the message that the page was asked to precede. */
export function withOlderPage(state: ThreadState, page: Page, before: string): ThreadState {
  if (state.messages[0]?.id !== before) return { ...state, olderStatus: "idle" };
  return { ...state, messages: [...page.messages, ...state.messages], hasMore: page.hasMore, olderStatus: "idle" };
}

/** A queue is paused when messages wait in it while no turn runs. */
export function withQueue(state: ThreadState, queue: QueueEntry[], reason?: QueuePauseReason): ThreadState {
  const activeInvocations = queue.flatMap(({ status, targetAgents }) => (status === "processing" ? targetAgents : []));
  const paused = queue.length > 0 && activeInvocations.length === 0;
  const pauseReason = paused && (reason ?? state.queue.pauseReason);
  return { ...state, queue: { queue, paused, activeInvocations, ...(pauseReason && { pauseReason }) } };
}

/** Gives the running turn up, on this page only. The backend's word replaces this as soon as there is one. */
export function withTimeout(state: ThreadState, now: number): ThreadState {
  if (!isRunning(state)) return state;
  const content = "⏱ Response timed out. The operation may still be running in the background.";
  const notice: ChatMessage = {
    id: `sysinfo-timeout-${now}`,
    type: "system",
    variant: "info",
    content,
    timestamp: now,
  };
  return { ...state, queue: IDLE_QUEUE, messages: [...state.messages.map(interrupted), notice] };
}

function interrupted(message: ChatMessage): ChatMessage {
  const stream = message.extra?.stream;
  if (!message.isStreaming || !stream) return message;
  return { ...message, isStreaming: false, extra: { ...message.extra, stream: { ...stream, interrupted: true } } };
}

/** The held copy keeps its identity where nothing has changed, so that its bubble is not drawn again. */
function newer(held: ChatMessage | undefined, incoming: ChatMessage): ChatMessage {
  if (!held) return incoming;
  const lead = revision(held) - revision(incoming);
  return lead > 0 || (lead === 0 && JSON.stringify(held) === JSON.stringify(incoming)) ? held : incoming;
}

/** Replies change as they stream, and follow-ups with their status. */
function revision(message: ChatMessage): number {
  return message.extra?.steering?.updatedAt ?? streamSeq(message);
}
