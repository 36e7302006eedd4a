/** Where a turn waits for the person: for leave to do something, or for the answer to questions. */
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
  /** These three are for people. `context` is the path in question. */
  action: z.string(),
  reason: z.string(),
  context: z.string().optional(),
});
export type AuthorizationRequest = z.infer<typeof AuthorizationRequestSchema>;

export const AuthorizationAnswerSchema = z.object({
  requestId: z.string(),
  granted: z.boolean(),
  /** How long a grant holds. A refusal holds once. */
  scope: z.enum(["once", "thread", "global"]),
});
export type AuthorizationAnswer = z.infer<typeof AuthorizationAnswerSchema>;

/** A permission that was given for longer than once. */
export const GrantSchema = z.object({
  id: z.string(),
  /** As the request had it. */
  action: z.string(),
  /** A file, or a folder with all below it. Without it, the grant is about files in project folders. */
  place: z.string().optional(),
  /** Without it, the grant holds in every thread. */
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
  /** Markdown. */
  preview: z.string().max(20_000).optional(),
});
export type Question = z.infer<typeof QuestionSchema>;

/** The countdown of a set of questions, on the backend's clock. */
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
  /** The one question is whether to go on with the outline of this reply, which the page shows beside the thread. */
  outlineOf: z.string().optional(),
  record: AskUserQuestionRecordSchema,
});
export type QuestionRequest = z.infer<typeof QuestionRequestSchema>;

export const QuestionAnswerSchema = z.object({
  question: z.string().max(1000),
  selected_options: z.array(z.string().max(200)).max(8),
  custom_input: z.string().max(20_000).optional(),
  /** The outline that was asked about, where the person has changed it. */
  outline: OutlineSchema.shape.text.optional(),
});
export type QuestionAnswer = z.infer<typeof QuestionAnswerSchema>;

export const QuestionResolutionSchema = z.enum(["answered", "timed_out", "cancelled"]);
