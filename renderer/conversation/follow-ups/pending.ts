/**
 * Stores, for each thread, the follow-up that may not have arrived. It is kept after a reload, so that its text isn't
 * lost.
 */
import { z } from "zod";
import { AttachmentBlockSchema } from "../../../shared/conversation/index.ts";
import { storedState } from "../base/index.ts";

const pendingSchema = z.object({
  clientMessageId: z.string(),
  invocationId: z.string(),
  content: z.string(),
  attachments: z.array(AttachmentBlockSchema),
  queueEntryId: z.string().optional(),
  /** After a reload, "sending" and "querying" become "unknown", because the answer to the request is lost. */
  status: z
    .enum(["sending", "querying", "unknown", "not_applied"])
    .transform((status): typeof status => (status === "not_applied" ? status : "unknown")),
});

export type PendingFollowUp = Readonly<z.output<typeof pendingSchema>>;

export type Said = Pick<PendingFollowUp, "content" | "attachments">;

export const usePendingFollowUps = storedState<Partial<Record<string, PendingFollowUp>>>(
  "quorvel:follow-ups",
  z.record(z.string(), pendingSchema),
  {},
  "sessionStorage",
);

export function setPendingFollowUp(threadId: string, pending: PendingFollowUp | undefined): void {
  usePendingFollowUps.setState({ [threadId]: pending });
}
