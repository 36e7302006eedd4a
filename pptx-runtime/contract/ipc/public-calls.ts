/** The envelopes for the call of a public method and for its answer. */
import { z } from "zod";
import {
  type DocumentBinding,
  digest,
  identityFields,
  index,
  ordinal,
  prefixedUuid,
  shownDeck,
  viewEpoch,
} from "./binding.ts";

const capabilities = z.array(z.string().max(256)).max(32).optional();

export const publicApiRequestSchema = z.strictObject({
  contractHash: digest,
  viewEpoch,
  requestId: prefixedUuid("request"),
  ...identityFields,
  args: z.array(z.unknown()).max(32),
  /** The revision that the call expects. Only for changes of the document. */
  expectedRevision: index.optional(),
  shown: shownDeck.optional(),
  /** The sequence number. Only for calls without an answer. */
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

/**
 * The answer. Its version is that of the document after the call. The ids are only included if the method changes the
 * binding.
 */
export type SlidesApiResponseEnvelope = Partial<DocumentBinding> & { readonly requestId: string } & (
    | { readonly kind: "ok"; readonly value?: unknown; readonly mutationReceipt?: string }
    | {
        readonly kind: "error";
        readonly code: string;
        readonly message: string;
        readonly retryable: boolean;
        /** Set if the document was changed, but the answer couldn't be sent. */
        readonly committedReceipt?: string;
      }
  );

export function needsAiSettingsRevision(method: string): boolean {
  return method === "aiStream" || method === "setAiSettings";
}
