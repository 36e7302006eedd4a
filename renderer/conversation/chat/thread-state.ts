/** The state of a thread on this page, and how it changes with events and responses from the backend. */
import {
  type ChatMessage,
  type QueueEntry,
  type QueuePauseReason,
  type QueueState,
  type RouteAnswer,
  streamSeq,
} from "../../../shared/conversation/index.ts";
import { isSameJson } from "../../../shared/index.ts";

export interface ThreadState {
  /** The newest part of the history. The oldest message comes first. */
  readonly messages: readonly ChatMessage[];
  /** Messages that were sent from this page and aren't confirmed by the backend yet. */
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

/** The key of a message. It stays the same when the backend assigns an id. */
export function messageKey({ id, extra }: ChatMessage): string {
  return extra?.idempotencyKey ?? id;
}

export function findMessage({ messages }: ThreadState, id: string): ChatMessage | undefined {
  return messages.findLast((message) => message.id === id);
}

/** Replaces an older version of the message, or adds the message at the end. */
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
 * Merges the newest page of the history into the messages that are loaded. The page determines the order at the end.
 * Only messages that arrived after it was requested, and so aren't in `known`, can follow it. Earlier ones are kept if
 * they directly precede the page.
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

/** Adds a page of older messages at the beginning. `before` is the first message at the time of the request. */
export function withOlderPage(state: ThreadState, page: Page, before: string): ThreadState {
  if (state.messages[0]?.id !== before) return { ...state, olderStatus: "idle" };
  return { ...state, messages: [...page.messages, ...state.messages], hasMore: page.hasMore, olderStatus: "idle" };
}

/** Updates the queue. It is paused if it contains messages while no turn is running. */
export function withQueue(state: ThreadState, queue: QueueEntry[], reason?: QueuePauseReason): ThreadState {
  const activeInvocations = queue.flatMap(({ status, targetAgents }) => (status === "processing" ? targetAgents : []));
  const paused = queue.length > 0 && activeInvocations.length === 0;
  const pauseReason = paused && (reason ?? state.queue.pauseReason);
  return { ...state, queue: { queue, paused, activeInvocations, ...(pauseReason && { pauseReason }) } };
}

/** Marks the running turn as ended on this page. This is corrected by the backend's next event for the turn. */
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

/** Returns the newer of two versions. An unchanged message remains the same object, so that it isn't rendered again. */
function newer(held: ChatMessage | undefined, incoming: ChatMessage): ChatMessage {
  if (!held) return incoming;
  const lead = revision(held) - revision(incoming);
  return lead > 0 || (lead === 0 && isSameJson(held, incoming)) ? held : incoming;
}

/**
 * A number that increases with each change of a message: replies change while they are streamed, and follow-ups with
 * their status.
 */
function revision(message: ChatMessage): number {
  return message.extra?.steering?.updatedAt ?? streamSeq(message);
}
