/** Requests for which a turn waits for the person: permissions and questions. */
import { z } from "zod";
import { OutlineSchema } from "./outlines.ts";

export const QUESTION_COUNTDOWN_MS = 120_000;

const asked = {
  requestId: z.string(),
  threadId: z.string(),
  agentId: z.string(),
  invocationId: z.string(),
  createdAt: z.number(),
};

export const AuthorizationRequestSchema = z.object({
  ...asked,
  /** These three are texts for people. `context` is the path that the request is about. */
  action: z.string(),
  reason: z.string(),
  context: z.string().optional(),
});
export type AuthorizationRequest = z.infer<typeof AuthorizationRequestSchema>;

export const AuthorizationAnswerSchema = z.object({
  requestId: z.string(),
  granted: z.boolean(),
  /** How long a permission lasts. A refusal always applies once. */
  scope: z.enum(["once", "thread", "global"]),
});
export type AuthorizationAnswer = z.infer<typeof AuthorizationAnswerSchema>;

/** A permission that lasts for longer than one request. */
export const GrantSchema = z.object({
  id: z.string(),
  /** The action of the request. */
  action: z.string(),
  /** A file, or a folder with everything in it. If it is left out, the permission is for files in project folders. */
  place: z.string().optional(),
  /** The thread for which the permission was given. If it is left out, it applies to all threads. */
  threadId: z.string().optional(),
  givenAt: z.number(),
});
export type Grant = z.infer<typeof GrantSchema>;

export const QuestionSchema = z.object({
  header: z.string().max(40),
  question: z.string().min(1).max(1000),
  options: z
    .array(
      z.object({
        label: z.string().min(1).max(200),
        description: z.string().max(500).optional(),
        disabled: z.boolean().optional(),
      }),
    )
    .max(8),
  multi_select: z.boolean().optional(),
  /** A preview as Markdown. */
  preview: z.string().max(20_000).optional(),
});
export type Question = z.infer<typeof QuestionSchema>;

/** The countdown of a set of questions, in the backend's time. */
export const AskUserQuestionRecordSchema = z.object({
  requestId: z.string(),
  revision: z.number(),
  deadlineAt: z.number(),
  timerState: z.enum(["running", "stopped"]),
  status: z.enum(["pending", "resolved"]),
  serverNow: z.number(),
});
export type AskUserQuestionRecord = z.infer<typeof AskUserQuestionRecordSchema>;

export const QuestionRequestSchema = z.object({
  ...asked,
  questions: z.array(QuestionSchema),
  /**
   * The id of a reply with an outline. The only question is then whether to continue with it, and the page shows the
   * outline beside the thread.
   */
  outlineOf: z.string().optional(),
  record: AskUserQuestionRecordSchema,
});
export type QuestionRequest = z.infer<typeof QuestionRequestSchema>;

export const QuestionAnswerSchema = z.object({
  question: z.string().max(1000),
  selected_options: z.array(z.string().max(200)).max(8),
  custom_input: z.string().max(20_000).optional(),
  /** The outline as the person has changed it. */
  outline: OutlineSchema.shape.text.optional(),
});
export type QuestionAnswer = z.infer<typeof QuestionAnswerSchema>;

export const QuestionResolutionSchema = z.enum(["answered", "timed_out", "cancelled"]);
