/** The envelopes of a public method's call and of its answer. */
import { z } from "zod";
import { type DocumentBinding, digest, identityFields, index, ordinal, prefixedUuid, viewEpoch } from "./binding.ts";

const capabilities = z.array(z.string().max(256)).max(32).optional();

export const publicApiRequestSchema = z.strictObject({
  contractHash: digest,
  viewEpoch,
  requestId: prefixedUuid("request"),
  ...identityFields,
  args: z.array(z.unknown()).max(32),
  /** Exactly for document mutations. */
  expectedRevision: index.optional(),
  /** Exactly for one-way sends. */
  clientSequence: ordinal.optional(),
  flushHandle: prefixedUuid("renderer-flush").optional(),
  gestureId: z
    .string()
    .regex(/^gesture:[\w-]{16,240}$/)
    .optional(),
  resourceRevisions: z.strictObject({ aiSettings: index }).optional(),
  pathCapabilities: capabilities,
  blobCapabilities: capabilities,
});

export type SlidesApiRequestEnvelope = z.infer<typeof publicApiRequestSchema>;

/** The version is the document's after the call; the identity comes only with a method that changes the binding. */
export type SlidesApiResponseEnvelope = Partial<DocumentBinding> & { readonly requestId: string } & (
    | { readonly kind: "ok"; readonly value?: unknown; readonly mutationReceipt?: string }
    | {
        readonly kind: "error";
        readonly code: string;
        readonly message: string;
        readonly retryable: boolean;
        /** The document has changed although the answer could not be delivered. */
        readonly committedReceipt?: string;
      }
  );

export function needsAiSettingsRevision(method: string): boolean {
  return method === "aiStream" || method === "setAiSettings";
}
