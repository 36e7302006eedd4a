/** What the person adds to a turn while it runs. */
import { z } from "zod";
import { AttachmentListSchema } from "./files.ts";

export const FOLLOW_UP_MAX_LENGTH = 10_000;

/** A description by the surface, with its title. */
export const InViewSchema = z.string().max(10_000);

export const FollowUpSchema = z.object({
  /** A second request with the same id changes nothing, and returns the same message. */
  clientMessageId: z.string().min(1).max(200),
  content: z.string().max(FOLLOW_UP_MAX_LENGTH),
  attachments: AttachmentListSchema.optional(),
  /** What the person was looking at, as with any message. */
  inView: InViewSchema.optional(),
  /** The waiting message that becomes the follow-up, with its own text and attachments. */
  queueEntryId: z.string().optional(),
});
export type FollowUp = z.infer<typeof FollowUpSchema>;

/** The state of a follow-up, kept in its user message. The message's id is the `inputId`. */
export const SteeringSchema = z.object({
  inputId: z.string(),
  clientMessageId: z.string(),
  invocationId: z.string(),
  agentId: z.string(),
  /** "accepted" until the model has received the follow-up or the turn has ended. The other two are final. */
  status: z.enum(["accepted", "applied", "not_applied"]),
  /** How the turn ended before the follow-up was applied. */
  reason: z.enum(["completed", "failed", "stopped", "interrupted"]).optional(),
  updatedAt: z.number(),
});
export type Steering = z.infer<typeof SteeringSchema>;

/** The lengths that a reply's text had when each follow-up was applied. */
export const SteeringSegmentsSchema = z.object({
  v: z.literal(1),
  boundaries: z.array(z.object({ inputId: z.string(), contentOffset: z.number(), timestamp: z.number() })),
});
