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
import { compact, errorCode, errorMessage, isRecord, MIB } from "../../../../shared/index.ts";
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
    const hasChanged = entry.accessToken !== accessToken || head.revision !== before.revision;
    const isCommitted = hasTrait(method, "mutation") && head.revision !== undefined && hasChanged;
    const uuid = requestId.slice("request:".length);
    return { head, receipt: isCommitted ? `receipt:${uuid}:${bindingGeneration}:${head.revision}` : undefined };
  }

  try {
    const isOfRevision = hasTrait(method, "mutation") && method !== OPENS_PRESENT;
    if (isOfRevision && presentRevision(router, accessToken, request) !== before.revision) {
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

    const expectedRevision = hasTrait(method, "mutation") ? before.revision : undefined;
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
    // After STALE_REVISION nothing was changed by this call, although somebody else's edit has changed the document.
    const committed = receipt !== undefined && rawCode !== "STALE_REVISION";
    const publicCode = committed ? COMMITTED : rawCode;
    const general = committed ? COMMITTED_MESSAGE : "The Slides public API request failed";
    reportDiagnostic(router, "public-api-error", { method, webContentsId, rawCode, publicCode, committed }, error);
    const message = isPublicSlidesError(error) ? errorMessage(error) : general;
    return errorEnvelope(head, publicCode, message, committed ? receipt : undefined);
  }
}

/** The present revision, for a page that may not know yet of others' changes to other slides. */
function presentRevision({ workspace }: Router, accessToken: string | undefined, request: PublicRequest) {
  const {
    args: [edit],
    expectedRevision,
  } = request;
  if (!isRecord(edit) || typeof edit.slideIndex !== "number" || !accessToken || expectedRevision === undefined) {
    return expectedRevision;
  }
  return workspace.revisionForSlideEdit(accessToken, expectedRevision, edit.slideIndex, "content");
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
  const { requestId, clientSequence, expectedRevision, flushHandle, gestureId, resourceRevisions } = request;
  const view = { viewPageId: entry.webContentsId, viewToken: registry.requireView(entry) };
  return compact({ ...view, requestId, clientSequence, expectedRevision, flushHandle, gestureId, resourceRevisions });
}

function isDeliverable(method: SlidesMethod, value: unknown): boolean {
  const maxBytes = (method === "getRenderSlides" ? 32 : 256) * MIB;
  return value === undefined || payloadByteLength(value) <= maxBytes;
}
