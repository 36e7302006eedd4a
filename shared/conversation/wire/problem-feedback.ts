/** Reports to the maker about problems. */
import { z } from "zod";

export const PROBLEM_TYPES = ["malfunction", "performance", "answers", "other"] as const;
export type ProblemType = (typeof PROBLEM_TYPES)[number];

const FeedbackMetadataSchema = z.object({
  schemaVersion: z.literal(1),
  type: z.enum(PROBLEM_TYPES),
  description: z.string(),
  contact: z.string(),
  /** Whether the logs of the program on this computer are attached. */
  includeAppLogs: z.boolean(),
});
export type FeedbackMetadata = z.infer<typeof FeedbackMetadataSchema>;

/** The parts of a multipart body. `metadata` is JSON, and each picture has a part of its own. */
export const ProblemReportSchema = z.object({ metadata: z.string(), screenshots: z.array(z.file()) });
export const ReceivedReportSchema = z.object({ feedbackId: z.string().optional() });
