/** A thread's copies of office documents, and what has been saved of them. */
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
  /** "input/" and a file name. */
  copyPath: z.string(),
  /** A copy is announced only once it is whole. */
  status: z.literal("ready"),
  /** The SHA-256 of what was copied. */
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
  /** The binding was there before. */
  reused: z.boolean(),
});
export type CopyAnswer = z.infer<typeof CopyAnswerSchema>;

/** The latest confirmed save of one of the thread's presentations. */
export const SaveBaselineSchema = z.object({
  /** From the project folder; it begins with "output/". */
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
