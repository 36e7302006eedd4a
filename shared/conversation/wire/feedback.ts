/** The person's feedback on replies. */
import { z } from "zod";

const VOTES = ["up", "down"] as const;
export type Vote = (typeof VOTES)[number];

export const FeedbackRequestSchema = z.object({
  messageId: z.string(),
  vote: z.enum(VOTES),
  reason: z.string().trim().min(1).max(500).optional(),
});

export const FeedbackEntrySchema = z.object({
  vote: z.enum(VOTES),
  reason: z.string().nullable(),
  timestamp: z.number(),
});
export type FeedbackEntry = z.infer<typeof FeedbackEntrySchema>;
