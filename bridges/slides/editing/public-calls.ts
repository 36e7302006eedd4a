/** Calls public methods. A mutation is only repeated if it couldn't be delivered. */
import {
  channelOf,
  documentBindingSchema,
  hasTrait,
  isViewEpoch,
  needsAiSettingsRevision,
  PHASE3_PUBLIC_CONTRACT_HASH,
  type SlidesApiRequestEnvelope,
  type SlidesApiResponseEnvelope,
  type SlidesArgs,
  type SlidesIpcResult,
  type SlidesMethod,
  type SlidesResult,
} from "../../../pptx-runtime/contract/index.ts";
import type { ShownDeck } from "../../../pptx-runtime/workspace/index.ts";
import { RENDERER_FLUSH_MUTATION_METHODS } from "../../../pptx-runtime/workspace/portable.ts";
import { CodedError, compact, isRecord } from "../../../shared/index.ts";
import {
  adoptDocumentBinding,
  assertCurrentDocumentBinding,
  noteOwnEdit,
  observeRevision,
  requireCurrentDocumentBinding,
  shownDeck,
  staleBinding,
} from "../link/binding.ts";
import { ensureNativeOpen, getRuntimeBootstrap, unwrap } from "../link/bootstrap.ts";
import { newRequestId } from "../link/internal-calls.ts";
import { type Binding, type Bridge, nextSequence } from "../link/state.ts";
import { enqueueSerializedDocumentMutation, runBesideMutations, runBindingChange } from "./admission.ts";

const RESPONSE = "The Slides response";

type Tags = Pick<SlidesApiRequestEnvelope, "gestureId" | "flushHandle">;

/** Reads and one-way sends never wait for mutations. */
export function invokePublicApi<Method extends SlidesMethod>(
  bridge: Bridge,
  method: Method,
  args: SlidesArgs<Method>,
): Promise<SlidesResult<Method>>;
export function invokePublicApi(bridge: Bridge, method: SlidesMethod, args: unknown[]): Promise<unknown>;
export async function invokePublicApi(bridge: Bridge, method: SlidesMethod, args: unknown[]): Promise<unknown> {
  if (bridge.start.contractHash !== PHASE3_PUBLIC_CONTRACT_HASH || !isViewEpoch(bridge.start.viewEpoch)) {
    throw new CodedError("SLIDES_RUNTIME_BOOTSTRAP_INVALID", "The native Slides runtime bootstrap is invalid");
  }
  // While the page is flushed, only edits of unfinished input are accepted.
  const isForFlush = bridge.flush?.takesEdits && RENDERER_FLUSH_MUTATION_METHODS.has(method);
  const tags = isForFlush ? { flushHandle: bridge.flush?.handle } : undefined;
  const shown = shownDeck(bridge);
  const mutate = (binding: Binding) => invokePublicApiNow(bridge, binding, method, args, tags, shown);
  if (hasTrait(method, "binding")) return runBindingChange(bridge, mutate);
  if (asksForFile(method, args)) return runBesideMutations(bridge, mutate);
  if (hasTrait(method, "mutation")) return enqueueSerializedDocumentMutation(bridge, mutate);
  await (needsAiSettingsRevision(method) ? getRuntimeBootstrap(bridge) : ensureNativeOpen(bridge));
  return invokePublicApiNow(bridge, requireCurrentDocumentBinding(bridge), method, args, undefined, shown);
}

/** Whether the call opens a file dialog, and changes the document once a file is chosen. */
function asksForFile(method: SlidesMethod, [first]: readonly unknown[]): boolean {
  if (method === "insertImage" || method === "insertMedia") return true;
  if (!isRecord(first)) return false;
  return method === "editBackground"
    ? first.kind === "image" && first.pick !== false
    : method === "editImageFill" && first.source === undefined;
}

/**
 * Calls a method at once. For mutations, the caller has to ensure their order. The arguments name slides by their places
 * in the `shown` deck.
 */
export function invokePublicApiNow<Method extends SlidesMethod>(
  bridge: Bridge,
  binding: Binding,
  method: Method,
  args: readonly unknown[],
  tags?: Tags,
  shown?: ShownDeck,
): Promise<SlidesResult<Method>>;
export async function invokePublicApiNow(
  bridge: Bridge,
  binding: Binding,
  method: SlidesMethod,
  args: readonly unknown[],
  tags?: Tags,
  shown?: ShownDeck,
): Promise<unknown> {
  const { aiSettingsRevision, start } = bridge;
  const request: SlidesApiRequestEnvelope = {
    contractHash: start.contractHash,
    viewEpoch: start.viewEpoch,
    requestId: newRequestId(),
    ...binding.identity,
    args: args.slice(0, args.findLastIndex((arg) => arg !== undefined) + 1),
    clientSequence: hasTrait(method, "oneWay") ? nextSequence(binding.sendSequences, method) : undefined,
    expectedRevision: hasTrait(method, "mutation") ? binding.revision : undefined,
    shown,
    resourceRevisions: needsAiSettingsRevision(method) ? { aiSettings: aiSettingsRevision } : undefined,
    ...tags,
  };
  const deliver = () => bridge.line.invoke<SlidesIpcResult<SlidesApiResponseEnvelope>>(channelOf(method), request);
  const answer = await deliver().catch((error) => {
    if (!isRepeatable(method, args)) throw error;
    assertCurrentDocumentBinding(bridge, binding);
    return deliver();
  });

  const changesBinding = answer.ok && hasTrait(method, "binding");
  if (!changesBinding) assertCurrentDocumentBinding(bridge, binding, RESPONSE);
  const envelope = unwrap(answer);
  if (envelope.requestId !== request.requestId) throw invalidEnvelope("The native Slides response envelope is invalid");
  if (changesBinding) adoptAnsweredBinding(bridge, envelope);
  else observeRevision(binding, envelope);
  // Without a value, nothing was applied, and the new revision is somebody else's.
  if (envelope.kind === "ok" && envelope.mutationReceipt && envelope.value) {
    noteOwnEdit(binding, envelope.revision ?? 0);
  }

  if (envelope.kind === "error") {
    const { code, message, retryable, committedReceipt } = envelope;
    throw Object.assign(new CodedError(code, message), compact({ retryable, committedReceipt }));
  }
  if (method === "setAiSettings")
    bridge.aiSettingsRevision = Math.max(bridge.aiSettingsRevision, aiSettingsRevision + 1);
  return bridge.line.forPage(envelope.value);
}

/** Whether a call can be repeated. For ink, this only applies to the beginning of a stroke and to clearing. */
function isRepeatable(method: SlidesMethod, [first]: readonly unknown[]): boolean {
  if (method === "presenterInk") return isRecord(first) && (first.type === "clear" || first.type === "stroke-start");
  return hasTrait(method, "mutation");
}

function adoptAnsweredBinding(bridge: Bridge, envelope: SlidesApiResponseEnvelope): void {
  const offer = documentBindingSchema.safeParse(envelope).data;
  if (!offer) throw invalidEnvelope("The binding-changing Slides response is invalid");
  if (!adoptDocumentBinding(bridge, offer)) throw staleBinding(RESPONSE);
}

function invalidEnvelope(message: string): CodedError {
  return new CodedError("SLIDES_RESPONSE_ENVELOPE_INVALID", message);
}
