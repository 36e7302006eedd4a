/** The event socket. Its handshake needs the session: `auth.token`, or the cookie. */
import { z } from "zod";
import { AgentEventSchema } from "./agent-events.ts";
import { McpConnectorSchema } from "./connectors.ts";
import {
  AskUserQuestionRecordSchema,
  AuthorizationRequestSchema,
  QuestionRequestSchema,
  QuestionResolutionSchema,
} from "./interactions.ts";
import { ChatMessageSchema } from "./messages.ts";
import { QueueEntrySchema, QueuePauseReasonSchema, QueueStateSchema, ThreadSchema } from "./threads.ts";

const ROOM_PREFIX = "thread:";

export function threadRoom(threadId: string): string {
  return ROOM_PREFIX + threadId;
}

export function threadOfRoom(room: unknown): string | undefined {
  return typeof room === "string" && room.startsWith(ROOM_PREFIX) ? room.slice(ROOM_PREFIX.length) : undefined;
}

const threadId = z.string();
const invocation = z.object({ invocationId: z.string(), mode: z.string(), targetAgents: z.array(z.string()) });

const skillEvolution = z.object({
  skillName: z.string().trim(),
  agentId: z.string().trim().optional(),
  requestId: z.string().optional(),
});

/** The first four events are sent to the thread's room, the others to every page. */
const SOCKET_EVENTS = {
  agent_message: AgentEventSchema,
  /** A follow-up is sent again with the same id whenever its status changes. */
  user_message: z.object({ threadId, message: ChatMessageSchema }),
  /** The message has arrived through a messaging channel or from a program that sends reports. */
  connector_message: z.object({
    threadId,
    message: ChatMessageSchema.omit({ type: true, origin: true }).partial({ content: true, timestamp: true }),
  }),
  messages_deleted: z.object({ threadId, messageIds: z.array(z.string()) }),
  intent_mode: invocation.extend({ threadId }),
  queue_updated: invocation.partial().extend({
    threadId,
    queue: z.array(QueueEntrySchema),
    action: z.enum(["enqueued", "removed", "processing", "cleared", "completed"]),
  }),
  /**
   * Messages are waiting after a turn was stopped or has failed. They are continued by `continueQueue` or a new
   * message.
   */
  queue_paused: z.object({ threadId, queue: z.array(QueueEntrySchema), reason: QueuePauseReasonSchema }),
  /** Also sent for new threads and for those that were moved to the trash. */
  thread_updated: z.object({ thread: ThreadSchema }),
  thread_purged: z.object({ threadId }),
  /** A task was created, changed or deleted, or one of its runs has begun or ended. */
  schedules_changed: z.object({}),
  /** A site was released, changed or deleted, or has a new cover. */
  sites_changed: z.object({}),
  /** A task could not begin, so there is no message about it in a thread. */
  schedule_failed: z.object({ taskName: z.string(), reason: z.string() }),
  /** Sent with all connectors whenever one of them or its connection has changed. */
  connectors_changed: z.object({ connectors: z.array(McpConnectorSchema) }),
  /**
   * These two are only sent in editions with `skillEvolution`: there is a new suggestion for a skill, or a skill was
   * changed.
   */
  "evolution:generated": skillEvolution,
  "evolution:published": skillEvolution.extend({ version: z.string().optional() }),
  "authorization:request": AuthorizationRequestSchema,
  /** The request was answered, or its turn has ended. */
  "authorization:response": z.object({ requestId: z.string(), threadId }),
  "ask_user_question:request": QuestionRequestSchema,
  /** The countdown was stopped. */
  "ask_user_question:countdown": AskUserQuestionRecordSchema,
  "ask_user_question:response": z.object({
    requestId: z.string(),
    threadId,
    resolutionReason: QuestionResolutionSchema,
  }),
};
export type SocketEventName = keyof typeof SOCKET_EVENTS;
export type SocketEvent<Name extends SocketEventName> = z.infer<(typeof SOCKET_EVENTS)[Name]>;

const JoinAnswerSchema = z.discriminatedUnion("ok", [
  QueueStateSchema.extend({
    ok: z.literal(true),
    threadId,
    /** The reply that is being streamed. The next event in the room follows its `extra.stream.seq`. */
    running: ChatMessageSchema.optional(),
  }),
  z.object({ ok: z.literal(false), code: z.literal("THREAD_NOT_FOUND") }),
]);
export type JoinAnswer = z.infer<typeof JoinAnswerSchema>;

export type ServerToClientEvents = { [Name in SocketEventName]: (event: SocketEvent<Name>) => void };

export interface ClientToServerEvents {
  /** Clients join first and load the history afterwards, so that they don't miss any events. */
  join_room(room: string, answer: (joined: JoinAnswer) => void): void;
  leave_room(room: string): void;
}
