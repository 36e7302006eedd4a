/** Runs a public method. If it has changed the document before it failed, the response says so. */
import {
  type DocumentBinding,
  hasTrait,
  isSlidesWireResponse,
  parseSlidesWireRequest,
  type SlidesApiRequestEnvelope,
  type SlidesApiResponseEnvelope,
  type SlidesMethod,
} from "../../../../pptx-runtime/contract/index.ts";
import { invokeSlidesApiHandler } from "../../../../pptx-runtime/page-service/index.ts";
import { compact, errorCode, errorMessage, isOneOf, MIB, orElse } from "../../../../shared/index.ts";
import type { WebContentsEntry } from "../registry.ts";
import { isPublicSlidesError, reportDiagnostic, schemaMismatch } from "./errors.ts";
import { currentIdentity, requirePermission } from "./guards.ts";
import { AUDIENCE_SNAPSHOT_METHODS, OPENS_PRESENT, permissionFor } from "./method-sets.ts";
import { payloadByteLength } from "./payloads.ts";
import { advanceSequence, ledgerOf, type Router } from "./state.ts";

const COMMITTED = "MUTATION_COMMITTED_RESPONSE_UNAVAILABLE";
const COMMITTED_MESSAGE = "The mutation committed but its public API response was unavailable";

export type PublicRequest = SlidesApiRequestEnvelope & { readonly method: SlidesMethod };

/** The fields of every response that identify its request and the document. */
type Head = Partial<DocumentBinding> & { readonly requestId: string };

export function errorEnvelope(
  { requestId, revision, stateId, documentId, bindingGeneration }: Head,
  code: string,
  message: string,
  committedReceipt?: string,
): SlidesApiResponseEnvelope {
  const head = { requestId, revision, stateId, documentId, bindingGeneration };
  return compact({ kind: "error", ...head, code, message, retryable: code === "WRITE_LEASE_BUSY", committedReceipt });
}

/** Calls a public method. Never rejects. */
export async function invokePublicApi(
  router: Router,
  entry: WebContentsEntry,
  request: PublicRequest,
): Promise<SlidesApiResponseEnvelope> {
  const { method, requestId, bindingGeneration } = request;
  const { webContentsId, accessToken } = entry;
  const before = headOf(router, entry, request);

  function outcome() {
    const head = headOf(router, entry, request);
    const hasChanged = entry.accessToken !== accessToken || hasWrittenSince(router, entry, before.revision);
    const isCommitted = hasTrait(method, "mutation") && head.revision !== undefined && hasChanged;
    const uuid = requestId.slice("request:".length);
    return { head, receipt: isCommitted ? `receipt:${uuid}:${bindingGeneration}:${head.revision}` : undefined };
  }

  try {
    const isOfRevision = hasTrait(method, "mutation") && method !== OPENS_PRESENT;
    if (isOfRevision && !request.shown && request.expectedRevision !== before.revision) {
      return errorEnvelope(before, "REVISION_CONFLICT", "The document changed before this mutation was admitted");
    }
    const args = parseSlidesWireRequest(method, request.args);
    if (!args) return errorEnvelope(before, "IPC_SCHEMA_INVALID", schemaMismatch(method));
    const isFromSnapshot = entry.role === "audience" && AUDIENCE_SNAPSHOT_METHODS.has(method);
    const handlers = isFromSnapshot ? router.audiencePublicApi : router.publicApi.handlers;
    if (!handlers) {
      const message = "The native Slides public API service is unavailable";
      return errorEnvelope(before, "SLIDES_API_METHOD_NOT_MIGRATED", message);
    }
    requirePermission(entry, permissionFor(method));
    if (isRepeatedSend(router, entry, request)) return { kind: "ok", ...before };

    const expectedRevision = method === OPENS_PRESENT ? before.revision : request.expectedRevision;
    const context = callContext(router, entry, compact({ ...request, expectedRevision }));
    const answered = await invokeSlidesApiHandler(
      handlers,
      router.registry.requireAccess(entry),
      method,
      args,
      context,
    );
    const { head, receipt } = outcome();
    const answer = router.pictures.listByReference(webContentsId, answered);
    if (isSlidesWireResponse(method, answer)) {
      const value = router.pictures.listByNumber(webContentsId, answer);
      if (isDeliverable(method, value)) return compact({ kind: "ok", ...head, value, mutationReceipt: receipt });
    }
    const problem = "The public API service returned an invalid result";
    reportDiagnostic(router, "public-api-error", { method, webContentsId }, problem);
    return receipt
      ? errorEnvelope(head, COMMITTED, COMMITTED_MESSAGE, receipt)
      : errorEnvelope(head, "IPC_INTERNAL_CONTRACT", problem);
  } catch (error) {
    const { head, receipt } = outcome();
    const rawCode = errorCode(error) ?? "IPC_INTERNAL_ERROR";
    // These errors refuse the change. The receipt then belongs to another change, which the view has made while this call
    // was waiting for a file.
    const committed = receipt !== undefined && !isOneOf(rawCode, ["SLIDE_NOT_FOUND", "STALE_REVISION"]);
    const publicCode = committed ? COMMITTED : rawCode;
    const general = committed ? COMMITTED_MESSAGE : "The Slides public API request failed";
    reportDiagnostic(router, "public-api-error", { method, webContentsId, rawCode, publicCode, committed }, error);
    const message = isPublicSlidesError(error) ? errorMessage(error) : general;
    return errorEnvelope(head, publicCode, message, committed ? receipt : undefined);
  }
}

/** Whether the view itself has changed the document, and not only others. */
function hasWrittenSince({ workspace }: Router, { accessToken }: WebContentsEntry, revision = 0): boolean {
  if (accessToken === undefined) return false;
  const lastWrite = orElse(() => workspace.documentMetrics(accessToken).lastWrite, undefined);
  return lastWrite !== undefined && lastWrite > revision;
}

/** The identifying fields of a response. Some are missing if the access has closed meanwhile. */
function headOf(router: Router, entry: WebContentsEntry, { requestId, method }: PublicRequest): Head {
  try {
    const { revision, stateId } = router.workspace.documentMetrics(router.registry.requireAccess(entry));
    return { requestId, revision, stateId, ...(hasTrait(method, "binding") && currentIdentity(router, entry)) };
  } catch {
    return { requestId };
  }
}

function isRepeatedSend(router: Router, entry: WebContentsEntry, request: PublicRequest): boolean {
  const { bindingGeneration, method, clientSequence } = request;
  if (clientSequence === undefined) return false;
  return !advanceSequence(ledgerOf(router, entry), `${bindingGeneration}:${method}`, clientSequence);
}

function callContext({ registry }: Router, entry: WebContentsEntry, request: PublicRequest) {
  const { requestId, clientSequence, expectedRevision, shown, flushHandle, gestureId, resourceRevisions } = request;
  const view = { viewPageId: entry.webContentsId, viewToken: registry.requireView(entry) };
  const call = { requestId, clientSequence, expectedRevision, shown, flushHandle, gestureId, resourceRevisions };
  return compact({ ...view, ...call });
}

function isDeliverable(method: SlidesMethod, value: unknown): boolean {
  const maxBytes = (method === "getRenderSlides" ? 32 : 256) * MIB;
  return value === undefined || payloadByteLength(value) <= maxBytes;
}
