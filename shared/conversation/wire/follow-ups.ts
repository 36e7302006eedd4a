/** What the person adds to a turn while it runs. */
import { z } from "zod";
import { AttachmentListSchema } from "./files.ts";

export const FOLLOW_UP_MAX_LENGTH = 10_000;

/** As a surface describes it, with its title. */
export const InViewSchema = z.string().max(10_000);

export const FollowUpSchema = z.object({
  /** A second send with the same id changes nothing, and gets the same message. */
  clientMessageId: z.string().min(1).max(200),
  content: z.string().max(FOLLOW_UP_MAX_LENGTH),
  attachments: AttachmentListSchema.optional(),
  /** What the person looked at, as with any message. */
  inView: InViewSchema.optional(),
  /** That waiting message becomes the follow-up, with its own text and attachments. */
  queueEntryId: z.string().optional(),
});
export type FollowUp = z.infer<typeof FollowUpSchema>;

/** Of a follow-up's user message, whose id is the `inputId`. */
export const SteeringSchema = z.object({
  inputId: z.string(),
  clientMessageId: z.string(),
  invocationId: z.string(),
  agentId: z.string(),
  /** "accepted" until the model has been shown it, or the turn has ended without. The other two are final. */
  status: z.enum(["accepted", "applied", "not_applied"]),
  /** How the turn ended before it was applied. */
  reason: z.enum(["completed", "failed", "stopped", "interrupted"]).optional(),
  updatedAt: z.number(),
});
export type Steering = z.infer<typeof SteeringSchema>;

/** Of a reply: how long its text was when each follow-up was applied. */
export const SteeringSegmentsSchema = z.object({
  v: z.literal(1),
  boundaries: z.array(z.object({ inputId: z.string(), contentOffset: z.number(), timestamp: z.number() })),
});
