/** A message as the page shows it and the backend keeps it. Times are milliseconds since the epoch. */
import { z } from "zod";
import { MessageContentSchema } from "../records/chat.ts";
import { DeliverySchema } from "./files.ts";
import { SteeringSchema, SteeringSegmentsSchema } from "./follow-ups.ts";
import { OutlineSchema } from "./outlines.ts";
import { SiteDeliverySchema } from "./sites.ts";
import { PersistedTeamRunSchema, TeamProfileSchema } from "./teams.ts";

const ToolEventSchema = z.object({
  id: z.string().min(1),
  type: z.enum(["tool_use", "tool_result"]),
  /** The name of the tool. */
  label: z.string().min(1),
  /** The name that people see for a connector's tool. */
  title: z.string().optional(),
  /** The name of the file that an editor's tool works on. */
  document: z.string().optional(),
  /**
   * The input of a call as JSON, or the output of a result. If the tool has failed, the output begins with "Error:".
   */
  detail: z.string().optional(),
  timestamp: z.number(),
  toolCallId: z.string().optional(),
});
export type ToolEvent = z.infer<typeof ToolEventSchema>;

const TASK_STATUSES = ["pending", "in_progress", "completed", "failed", "skipped", "cancelled", "unknown"] as const;
export type TaskStatus = (typeof TASK_STATUSES)[number];

export const TaskSchema = z.object({
  id: z.string().min(1),
  subject: z.string(),
  status: z.enum(TASK_STATUSES),
  /** The wording while the task is running. */
  activeForm: z.string().optional(),
});
export type Task = z.infer<typeof TaskSchema>;

const TaskProgressSchema = z.object({
  v: z.literal(1),
  tasks: z.array(TaskSchema),
  snapshotStatus: z.enum(["running", "completed", "interrupted"]).optional(),
  invocationId: z.string().optional(),
});

/**
 * A piece of text or thoughts that nothing else interrupts. Sorted by time, chunks and tool events are in their
 * original order.
 */
const ChunkSchema = z.object({ timestamp: z.number(), text: z.string() });
export type TextChunk = z.infer<typeof ChunkSchema>;

/** The thoughts, texts and tool calls of one task. */
const TaskSegmentSchema = z.object({
  taskId: z.string(),
  title: z.string().optional(),
  /** The number of the task, from 1. */
  taskIndex: z.number().optional(),
  totalTasks: z.number().optional(),
  status: z.enum(TASK_STATUSES).optional(),
  startedAt: z.number().optional(),
  thinking: z.string(),
  thinkingChunks: z.array(ChunkSchema).optional(),
  text: z.string(),
  textChunks: z.array(ChunkSchema).optional(),
  toolEvents: z.array(ToolEventSchema),
});
export type TaskSegment = z.infer<typeof TaskSegmentSchema>;

const TaskRunsSchema = z.object({
  v: z.literal(1),
  segments: z.array(TaskSegmentSchema),
  /** The ids of the running tasks, the innermost last. */
  activeTaskIds: z.array(z.string()).optional(),
});
export type TaskRuns = z.infer<typeof TaskRunsSchema>;

export const ErrorFallbackSchema = z.object({
  /** A message for people. */
  error_msg: z.string().optional(),
  error_reason: z.string().optional(),
  error_code: z.string().optional(),
  serial: z.string().optional(),
  rawError: z.string().optional(),
});
export type ErrorFallback = z.infer<typeof ErrorFallbackSchema>;

export const MessageMetadataSchema = z.object({
  model: z.string().optional(),
  provider: z.string().optional(),
  /** The provider was overloaded, and the request was repeated. */
  wasBusy: z.boolean().optional(),
  /** The names of files that the agent has changed. */
  changedFiles: z.array(z.string()).optional(),
  usage: z
    .object({
      /** These two are the sums of all requests of the turn. */
      inputTokens: z.number(),
      outputTokens: z.number(),
      contextUsedTokens: z.number(),
      /** Missing if the model's configuration doesn't have it. */
      contextWindowSize: z.number().optional(),
    })
    .optional(),
});
export type MessageMetadata = z.infer<typeof MessageMetadataSchema>;

export const NoticeSchema = z.object({
  variant: z.enum(["info", "warning"]),
  content: z.string(),
  /** The reply is incomplete, and its agent can be asked to continue. */
  canGoOn: z.boolean().optional(),
});

const StreamRecordSchema = z.object({
  invocationId: z.string(),
  /** The number of the last event that the message holds. */
  seq: z.number(),
  completedAt: z.number().optional(),
  durationMs: z.number().optional(),
  userStopped: z.boolean().optional(),
  /** The backend was stopped while the turn was running. */
  interrupted: z.boolean().optional(),
});

const DeliveryEventSchema = DeliverySchema.extend({ id: z.string(), timestamp: z.number() });

const [TextContentSchema, ...OTHER_CONTENT_SCHEMAS] = MessageContentSchema.options;

/** `displayOnly` marks a text that the agent didn't get, because it was given another one. */
const TextBlockSchema = TextContentSchema.extend({ displayOnly: z.boolean().optional() });
const [ImageContentSchema, FileContentSchema, ...FURTHER_CONTENT_SCHEMAS] = OTHER_CONTENT_SCHEMAS;
/** `displayOnly` marks a picture that only shows what the text is about. */
const ImageBlockSchema = ImageContentSchema.extend({ displayOnly: z.boolean().optional() });
export const DisplayBlockSchema = z.discriminatedUnion("type", [TextBlockSchema, ImageBlockSchema]);
type DisplayBlock = z.infer<typeof DisplayBlockSchema>;
const ContentBlockSchema = z.discriminatedUnion("type", [
  TextBlockSchema,
  ImageBlockSchema,
  FileContentSchema,
  ...FURTHER_CONTENT_SCHEMAS,
]);
export type ContentBlock = z.infer<typeof ContentBlockSchema>;

export const AttachmentBlockSchema = z.discriminatedUnion("type", [ImageBlockSchema, FileContentSchema]);
export type AttachmentBlock = z.infer<typeof AttachmentBlockSchema>;

export function attachmentsOf({ contentBlocks = [] }: ChatMessage): AttachmentBlock[] {
  return contentBlocks.filter(
    (block): block is AttachmentBlock => (block.type === "image" && !block.displayOnly) || block.type === "file",
  );
}

/** The blocks before the attachments, which were sent as `displayContentBlocks`. */
export function displayBlocksOf({ contentBlocks = [] }: ChatMessage): DisplayBlock[] {
  return contentBlocks.filter(
    (block): block is DisplayBlock => block.type === "text" || (block.type === "image" && block.displayOnly === true),
  );
}

const MessageExtraSchema = z.object({
  stream: StreamRecordSchema.optional(),
  taskRuns: TaskRunsSchema.optional(),
  taskProgress: TaskProgressSchema.optional(),
  /** Why the turn failed. The text until then remains in `content`. */
  errorFallback: ErrorFallbackSchema.optional(),
  /** Notices of the system about this reply, for example that it was cut off. */
  notices: z.array(NoticeSchema).optional(),
  targetAgents: z.array(z.string()).optional(),
  /** The message was written in another thread. */
  crossPost: z.object({ sourceThreadId: z.string() }).optional(),
  /** The key with which a user message was sent. */
  idempotencyKey: z.string().optional(),
  /** The text that the agent was given instead of a user message's own, for sending it again. */
  agentContent: z.string().optional(),
  /** The name of the scheduled task that has sent a user message. */
  scheduledTask: z.string().optional(),
  sendFileReady: z.object({ events: z.array(DeliveryEventSchema) }).optional(),
  /** The sites that the reply has released, each once and in its last state. */
  siteDelivery: z.array(SiteDeliverySchema.extend({ timestamp: z.number() })).optional(),
  outline: OutlineSchema.optional(),
  steering: SteeringSchema.optional(),
  steeringSegments: SteeringSegmentsSchema.optional(),
  /** Only the reply of a team has these two. */
  teamRun: PersistedTeamRunSchema.optional(),
  teamProfile: TeamProfileSchema.optional(),
  /** For the first message of a co-writing thread: the copy that its only delivery names. */
  coWritingRequestId: z.string().optional(),
});
export type MessageExtra = z.infer<typeof MessageExtraSchema>;

export const ChatMessageSchema = z.object({
  id: z.string().min(1),
  type: z.enum(["user", "assistant", "system"]),
  agentId: z.string().optional(),
  /** The text as Markdown. */
  content: z.string(),
  contentBlocks: z.array(ContentBlockSchema).optional(),
  timestamp: z.number(),
  origin: z.enum(["stream", "callback", "connector", "device-link", "addin"]).optional(),
  isStreaming: z.boolean().optional(),
  /** The kind of a system message. A failed reply has "error". */
  variant: z.enum(["info", "warning", "error"]).optional(),
  /** The id of the message that this one answers, and the text of that message. */
  replyTo: z.string().optional(),
  replyPreview: z
    .object({
      /** Missing for messages of the person. */
      senderAgentId: z.string().optional(),
      content: z.string(),
      deleted: z.boolean().optional(),
    })
    .optional(),
  /** "whisper" if only these agents have received the message. */
  visibility: z.enum(["public", "whisper"]).optional(),
  whisperTo: z.array(z.string()).optional(),
  /** The time since which a whispered message is visible to everybody. */
  revealedAt: z.number().optional(),
  /** The description of the message's origin by the program that sent it. */
  source: z
    .object({
      /** One of `CONNECTOR_DEFINITIONS`, or another channel. */
      connector: z.string().optional(),
      label: z.string().optional(),
      sender: z.object({ name: z.string().optional() }).optional(),
      meta: z.object({ targets: z.array(z.string()).optional() }).optional(),
    })
    .optional(),
  thinking: z.string().optional(),
  toolEvents: z.array(ToolEventSchema).optional(),
  metadata: MessageMetadataSchema.optional(),
  extra: MessageExtraSchema.optional(),
});
export type ChatMessage = z.infer<typeof ChatMessageSchema>;

/** Tells whether a message is only for certain agents, and is hidden from all others. */
export function isWhispered({ visibility, revealedAt }: ChatMessage): boolean {
  return visibility === "whisper" && revealedAt === undefined;
}

/** Tells whether a reply was stopped or cut off, so that it can be continued. */
export function canGoOn({ type, extra }: ChatMessage): boolean {
  const { stream, notices = [] } = extra ?? {};
  return (
    type === "assistant" &&
    (stream?.userStopped === true || stream?.interrupted === true || notices.some((notice) => notice.canGoOn))
  );
}

/** Tells whether a message is a question. Follow-ups belong to the question before them. */
export function opensExchange({ type, extra }: ChatMessage): boolean {
  return type === "user" && !extra?.steering;
}
