import { z } from "zod";
import { translationRequestSchema } from "../../slide-translation/index.ts";
import { surfaceHandle } from "../../surfaces/index.ts";
import { AttachmentListSchema, AttachmentSchema, PathSchema } from "./files.ts";
import { InViewSchema } from "./follow-ups.ts";
import { QuestionAnswerSchema } from "./interactions.ts";
import { ChatMessageSchema, DisplayBlockSchema } from "./messages.ts";
import { DocumentCopyBindingSchema, SaveBaselineSchema } from "./office.ts";

export const THREAD_TITLE_MAX_LENGTH = 200;
export const MESSAGE_MAX_LENGTH = 200_000;
const SECRET_MAX_LENGTH = 4000;
/** The id of a style for new presentations. */
const SlideStyleIdSchema = z.string().max(40);
export const QUEUE_MAX_LENGTH = 20;

export const ThreadSchema = z.object({
  id: z.string(),
  /** Empty until the thread is named after its first message. */
  title: z.string(),
  titleSource: z.enum(["auto", "user"]),
  /** The agents that have answered in the thread. */
  participants: z.array(z.string()),
  preferredAgentIds: z.array(z.string()),
  preferredModel: z.string().optional(),
  preferredModelAccountRef: z.string().optional(),
  createdAt: z.number(),
  lastActiveAt: z.number(),
  pinned: z.boolean(),
  favorited: z.boolean(),
  archived: z.boolean(),
  /** The time at which the thread was moved to the trash. */
  deletedAt: z.number().optional(),
  projectPath: z.string(),
  /** The project is one of the person's own folders, and its files belong to the person. */
  isOwnFolder: z.literal(true).optional(),
  /** The style of new presentations. */
  slideStyle: SlideStyleIdSchema.optional(),
  /** Increases with each finished reply, until the page reports that the thread was read. */
  unreadCount: z.number(),
  /** "executing" means that the last turn was successful. */
  runStatus: z.enum(["idle", "running", "executing", "error"]),
  /** The thread was created for working on the copy of a presentation. */
  origin: z.literal("ai-co-writing").optional(),
  /** The copies of all attached presentations and workbooks. `coWriting` is the first one. */
  coWritingCopies: z.array(DocumentCopyBindingSchema).optional(),
  coWriting: DocumentCopyBindingSchema.optional(),
  pptxLastModified: SaveBaselineSchema.optional(),
});
export type Thread = z.infer<typeof ThreadSchema>;

export const CoWritingThreadSchema = z.object({
  threadId: z.string(),
  thread: ThreadSchema,
  copy: z.object({ path: z.string() }),
  messageId: z.string(),
});
export type CoWritingThread = z.infer<typeof CoWritingThreadSchema>;

export const ThreadChangeSchema = z
  .object({
    title: z.string().trim().min(1).max(THREAD_TITLE_MAX_LENGTH),
    pinned: z.boolean(),
    favorited: z.boolean(),
    archived: z.boolean(),
    preferredAgentIds: z.array(z.string()),
    preferredModel: z.string(),
    preferredModelAccountRef: z.string(),
  })
  .partial();
export type ThreadChange = z.infer<typeof ThreadChangeSchema>;

export const NewThreadSchema = ThreadChangeSchema.extend({
  /** The workspace in which the thread works, instead of a new folder. */
  workspaceId: z.string().optional(),
});

export const SendSchema = z
  .object({
    /** The text. It may be blank if there are attachments. */
    content: z.string().max(MESSAGE_MAX_LENGTH),
    /** The attachments. Each is copied into the project's `input` folder. */
    attachments: AttachmentListSchema.optional(),
    /** Blocks that are shown before the attachments in the message's `contentBlocks`. */
    displayContentBlocks: z.array(DisplayBlockSchema).max(10).optional(),
    /** The slides editor beside the thread. The agent starts with its presentation. */
    pptxSurface: surfaceHandle.optional(),
    /** What the person was looking at in the editor beside the thread, described for the agent. */
    inView: InViewSchema.optional(),
    /**
     * The presentation is one of the person's own files outside the project, so the person decides about saving the
     * changes.
     */
    pptxIsOwnFile: z.boolean().optional(),
    /** The name of the file that people see in the steps of the reply. */
    pptxFileName: z.string().max(400).optional(),
    /** The path of the last presentation beside the thread, if there is no editor and agents don't save there. */
    pptxOwnPath: PathSchema.optional(),
    /** The request was made in that editor. The agent only gets the tools for its presentation. */
    toolVisibilityProfile: z.literal("pptx_translation").optional(),
    pptxTranslation: translationRequestSchema.optional(),
    /** For a request for a presentation. The style applies to everything that the thread makes from then on. */
    slides: z.object({ style: SlideStyleIdSchema.optional(), guided: z.boolean().optional() }).optional(),
    /** The text for the agent, if it differs from the visible one. */
    agentContent: z.string().min(1).max(MESSAGE_MAX_LENGTH).optional(),
    /**
     * Secrets by their placeholders in `agentContent`. The model receives them for one answer, and they are never
     * stored.
     */
    secrets: z.record(z.string().min(1).max(100), z.string().max(SECRET_MAX_LENGTH)).optional(),
    /**
     * The message answers an agent that is waiting, and becomes part of its turn. These answers were chosen before it
     * was written.
     */
    answers: z.array(QuestionAnswerSchema).max(20).optional(),
    /** The question that is asked again. It is deleted with its answer if the answer has no result. */
    replaces: z.string().optional(),
    /** The question of which this is a new version. It is always deleted with its answer. */
    rewords: z.string().optional(),
    /** A second request with the same key changes nothing, and returns the same message id. */
    idempotencyKey: z.string().min(1).max(200),
    /**
     * The agent for the message. If it is left out: the agent that the text mentions, the thread's preferred one, or
     * the last one that answered.
     */
    targetAgentId: z.string().optional(),
    /** These two become the thread's preference. If there is none, the oldest model answers. */
    model: z.string().optional(),
    accountRef: z.string().optional(),
  })
  .refine(({ content, attachments = [] }) => content.trim() !== "" || attachments.length > 0);
export type Send = z.infer<typeof SendSchema>;

export const SendAnswerSchema = z.object({
  /** A queued message is added to the history, with the event `user_message`, when its turn begins. */
  status: z.enum(["processing", "queued", "duplicate"]),
  userMessageId: z.string(),
  /** The message, if it is in the history already. */
  message: ChatMessageSchema.optional(),
});
export type SendAnswer = z.infer<typeof SendAnswerSchema>;

export const QueueEntrySchema = z.object({
  /** The id of the user message that the entry becomes. */
  id: z.string(),
  content: z.string(),
  attachments: z.array(AttachmentSchema).optional(),
  idempotencyKey: z.string().optional(),
  /** The agent receives a text other than `content`, such as the values of a form. */
  hasAgentContent: z.literal(true).optional(),
  status: z.enum(["queued", "processing"]),
  targetAgents: z.array(z.string()),
  createdAt: z.number(),
});
export type QueueEntry = z.infer<typeof QueueEntrySchema>;

export const QueuePauseReasonSchema = z.enum(["canceled", "failed", "restarted"]);
export type QueuePauseReason = z.infer<typeof QueuePauseReasonSchema>;

export const QueueStateSchema = z.object({
  queue: z.array(QueueEntrySchema),
  paused: z.boolean(),
  pauseReason: QueuePauseReasonSchema.optional(),
  /** The ids of the agents that are working. */
  activeInvocations: z.array(z.string()),
});
export type QueueState = z.infer<typeof QueueStateSchema>;
