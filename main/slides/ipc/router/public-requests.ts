/**
 * Handles the messages for public methods: validates them, and runs each change of the document only once, even if the
 * message is repeated.
 */
import { sha256 } from "../../../../machine/index.ts";
import {
  failure,
  hasTrait,
  needsAiSettingsRevision,
  PHASE3_PUBLIC_CONTRACT_HASH,
  publicApiRequestSchema,
  type SlidesApiResponseEnvelope,
  type SlidesIpcResult,
  type SlidesMethod,
} from "../../../../pptx-runtime/contract/index.ts";
import type { WebContentsEntry } from "../registry.ts";
import { requireBindingIdentity } from "./guards.ts";
import { payloadByteLength } from "./payloads.ts";
import { errorEnvelope, invokePublicApi, type PublicRequest } from "./public-calls.ts";
import { ledgerOf, type Retained, type Router } from "./state.ts";

const MAX_RETAINED_PUBLIC_MUTATION_RECEIPT_BYTES = 64 * 1024;

export async function servePublicRequest(
  router: Router,
  entry: WebContentsEntry,
  method: SlidesMethod,
  payload: unknown,
): Promise<SlidesIpcResult<SlidesApiResponseEnvelope>> {
  const envelope = publicApiRequestSchema.safeParse(payload).data;
  if (!envelope || (needsAiSettingsRevision(method) && !envelope.resourceRevisions)) {
    return failure("IPC_PAYLOAD_INVALID", "The Slides API payload is invalid");
  }
  if (envelope.contractHash !== PHASE3_PUBLIC_CONTRACT_HASH || envelope.viewEpoch !== entry.viewEpoch) {
    return failure("IPC_CONTRACT_MISMATCH", "The public API contract or View epoch is stale");
  }
  const request = { ...envelope, method };
  const misfit = misfitOf(request);
  if (misfit) return failure("IPC_SCHEMA_INVALID", misfit);

  if (hasTrait(method, "mutation")) return { ok: true, value: await mutateOnce(router, entry, request) };
  requireBindingIdentity(router, entry, request);
  return { ok: true, value: await invokePublicApi(router, entry, request) };
}

function misfitOf({ method, expectedRevision, clientSequence }: PublicRequest): string | undefined {
  const [isMutation, isSend] = [hasTrait(method, "mutation"), hasTrait(method, "oneWay")];
  if (isMutation && expectedRevision === undefined) return "The document mutation requires expectedRevision";
  if (!isMutation && expectedRevision !== undefined) return "A non-document request cannot carry expectedRevision";
  if (isSend && clientSequence === undefined) return "The public send requires clientSequence";
  if (!isSend && clientSequence !== undefined) return "A request/response method cannot carry clientSequence";
  return undefined;
}

/**
 * A repeated message is recognised before the binding is checked, since the first one may have switched the document.
 */
async function mutateOnce(router: Router, entry: WebContentsEntry, request: PublicRequest) {
  const key = `${request.bindingGeneration}:${request.documentId}:${request.requestId}`;
  const fingerprint = publicApiFingerprint(request);
  const earlier = ledgerOf(router, entry).publicAnswers.get(key);
  if (earlier?.fingerprint === fingerprint) return earlier.answer;
  if (earlier) {
    const message = "The requestId is already bound to a different mutation";
    return errorEnvelope(await earlier.answer, "REQUEST_ID_REUSE_MISMATCH", message);
  }

  requireBindingIdentity(router, entry, request);
  const retained: Retained<SlidesApiResponseEnvelope> = {
    fingerprint,
    answer: invokePublicApi(router, entry, request),
    isChangingBinding: hasTrait(request.method, "binding"),
  };
  ledgerOf(router, entry).publicAnswers.set(key, retained);
  const answer = await retained.answer;
  retained.isChangingBinding = false;

  if (answer.kind === "error") {
    // The document hasn't changed, so a repeated request may try again.
    if (!answer.committedReceipt) router.ledgers.get(entry.webContentsId)?.publicAnswers.delete(key);
  } else if (answer.mutationReceipt && payloadByteLength(answer) > MAX_RETAINED_PUBLIC_MUTATION_RECEIPT_BYTES) {
    const message = "The mutation committed; reload the affected slide to reconcile its response";
    const reduced = errorEnvelope(answer, "MUTATION_COMMITTED_RESPONSE_UNAVAILABLE", message, answer.mutationReceipt);
    retained.answer = Promise.resolve(reduced);
  }
  return answer;
}

function publicApiFingerprint(request: PublicRequest): string {
  const { method, args, expectedRevision, resourceRevisions, flushHandle, gestureId } = request;
  return sha256(JSON.stringify({ method, args, expectedRevision, resourceRevisions, flushHandle, gestureId }));
}
