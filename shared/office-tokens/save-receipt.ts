/** Receipts of the slides host for the state of a thread's presentation that it has written. */
import { z } from "zod";
import { isProcessSecret, seal, type TokenCrypto, type TokenKind, unseal } from "./seal.ts";

const RECEIPT: TokenKind = { prefix: "pptx-save:v1:", label: "quorvel:pptx-saved:v01" };
const LIFETIME_MS = 60_000;

const ClaimsSchema = z.strictObject({
  version: z.literal(1),
  threadId: z.string().min(1).max(512),
  documentId: z.string(),
  path: z.string(),
  sourceRevision: z.int(),
  stateId: z.string(),
  outputHash: z.string().regex(/^[0-9a-f]{64}$/),
  savedAt: z.int().positive(),
  expiresAt: z.int(),
});
type PptxSaveClaims = z.infer<typeof ClaimsSchema>;
type SavedPptx = Omit<PptxSaveClaims, "version" | "threadId" | "expiresAt">;

export function issuePptxSaveReceipt(
  crypto: TokenCrypto,
  processSecret: string,
  threadId: string,
  { documentId, path, sourceRevision, stateId, outputHash, savedAt }: SavedPptx,
): string {
  if (!isProcessSecret(processSecret) || !ClaimsSchema.shape.threadId.safeParse(threadId).success) {
    throw new TypeError("PPTX save receipt issuer is invalid");
  }
  const saved = { documentId, path, sourceRevision, stateId, outputHash, savedAt };
  return seal(crypto, RECEIPT, processSecret, { version: 1, threadId, ...saved, expiresAt: savedAt + LIFETIME_MS });
}

/** Undefined if the receipt isn't authentic. Whether an expired one is accepted is up to the caller. */
export function readPptxSaveReceipt(
  crypto: TokenCrypto,
  processSecret: string,
  receipt: string,
): PptxSaveClaims | undefined {
  return ClaimsSchema.safeParse(unseal(crypto, RECEIPT, processSecret, receipt)).data;
}
