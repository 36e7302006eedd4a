/** A thread's copies of office documents, and their saves. */
import { z } from "zod";

export const CopyRequestIdSchema = z.string().regex(/^[\w-]{1,128}$/);

const DocumentCopySourceSchema = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("upload"), path: z.string() }),
  z.object({ kind: z.literal("artifact"), path: z.string(), threadId: z.string() }),
]);
export type DocumentCopySource = z.infer<typeof DocumentCopySourceSchema>;

export const DocumentCopyBindingSchema = z.object({
  documentType: z.enum(["pptx", "xlsx"]),
  requestId: CopyRequestIdSchema,
  /** "input/" followed by the file name. */
  copyPath: z.string(),
  /** Copies are only announced when they are complete. */
  status: z.literal("ready"),
  /** The SHA-256 of the original file. */
  sourceFingerprint: z.string(),
  source: DocumentCopySourceSchema,
});
export type DocumentCopyBinding = z.infer<typeof DocumentCopyBindingSchema>;

export const CopyAnswerSchema = z.object({
  threadId: z.string(),
  requestId: z.string(),
  binding: DocumentCopyBindingSchema,
  copyRelativePath: z.string(),
  copyPath: z.string(),
  fileName: z.string(),
  size: z.number(),
  /** Whether the copy already existed. */
  reused: z.boolean(),
});
export type CopyAnswer = z.infer<typeof CopyAnswerSchema>;

/** The latest confirmed save of one of the thread's presentations. */
export const SaveBaselineSchema = z.object({
  /** A path that is relative to the project folder and begins with "output/". */
  path: z.string(),
  savedAt: z.number(),
  receiptId: z.string(),
  outputHash: z.string(),
});
export type SaveBaseline = z.infer<typeof SaveBaselineSchema>;

export const SaveConfirmationSchema = z.object({
  threadId: z.string(),
  advanced: z.boolean(),
  baseline: SaveBaselineSchema.nullable(),
});
export type SaveConfirmation = z.infer<typeof SaveConfirmationSchema>;
