/** Opens or resumes the view's document, which is done once. The host then sends the runtime bootstrap. */
import {
  documentBindingSchema,
  type NativeOpenResult,
  parseSlidesRuntimeBootstrap,
  SLIDES_CONTROL_CHANNELS,
  SLIDES_FIT_WIDTH_PX,
  type SlidesIpcResult,
  type SlidesRuntimeBootstrap,
} from "../../../pptx-runtime/contract/index.ts";
import { CodedError, isRecord, withDeadline } from "../../../shared/index.ts";
import { adoptDocumentBinding, assertCurrentDocumentBinding, requireCurrentDocumentBinding } from "./binding.ts";
import type { Binding, Bridge } from "./state.ts";

const BOOTSTRAP_WAIT_MS = 10_000;

/**
 * Opens the document. All calls have the result of the first one: if that was refused, only a new view can open the
 * document.
 */
export function ensureNativeOpen(bridge: Bridge, fitWidthPx = SLIDES_FIT_WIDTH_PX) {
  bridge.opening ??= open(bridge, fitWidthPx);
  return bridge.opening;
}

async function open(bridge: Bridge, fitWidthPx: number): Promise<SlidesIpcResult<NativeOpenResult>> {
  const { openGrant: pathGrant } = bridge.start;
  const answer = await (pathGrant === undefined
    ? bridge.line.invoke<SlidesIpcResult<NativeOpenResult>>(SLIDES_CONTROL_CHANNELS.resume, {})
    : bridge.line.invoke<SlidesIpcResult<NativeOpenResult>>(SLIDES_CONTROL_CHANNELS.open, { pathGrant, fitWidthPx }));
  if (!isIpcResult(answer)) {
    throw new CodedError("SLIDES_OPEN_RESPONSE_INVALID", "The native Slides open response is invalid");
  }
  const binding = documentBindingSchema.safeParse(unwrap(answer)).data;
  if (!binding)
    throw new CodedError("SLIDES_BINDING_IDENTITY_INVALID", "The native Slides binding identity is invalid");
  adoptDocumentBinding(bridge, binding);
  return answer;
}

function isIpcResult(answer: unknown): boolean {
  return isRecord(answer) && typeof answer.ok === "boolean";
}

/** Returns the value of an answer, or throws its error. */
export function unwrap<Value>(answer: SlidesIpcResult<Value>): Value {
  if (answer.ok) return answer.value;
  throw new CodedError(answer.error.code, answer.error.message);
}

export function runtimeBootstrapListener(bridge: Bridge, message: unknown): void {
  const offer = parseSlidesRuntimeBootstrap(message, bridge.stamp);
  if (!offer || offer.role !== (bridge.bootstrap ?? offer).role || !adoptDocumentBinding(bridge, offer)) return;
  const { revision, stateId } = requireCurrentDocumentBinding(bridge);
  bridge.aiSettingsRevision = Math.max(bridge.aiSettingsRevision, offer.aiSettingsRevision);
  bridge.bootstrap = { ...offer, revision, stateId, aiSettingsRevision: bridge.aiSettingsRevision };
  bridge.firstBootstrap.resolve(bridge.bootstrap);
}

export async function getRuntimeBootstrap(bridge: Bridge): Promise<SlidesRuntimeBootstrap> {
  await ensureNativeOpen(bridge);
  return (
    bridge.bootstrap ??
    withDeadline(bridge.firstBootstrap.promise, BOOTSTRAP_WAIT_MS, () => {
      throw new CodedError("SLIDES_RUNTIME_BOOTSTRAP_TIMEOUT", "The native Slides runtime bootstrap timed out");
    })
  );
}

/**
 * Remembers the document for which something is requested. The returned function is called when it is the request's
 * turn, and throws if the document was switched meanwhile.
 */
export function captureDocumentBinding(bridge: Bridge): () => Promise<Binding> {
  const captured = bridge.binding;
  return async () => {
    await getRuntimeBootstrap(bridge);
    const binding = captured ?? requireCurrentDocumentBinding(bridge);
    assertCurrentDocumentBinding(bridge, binding);
    return binding;
  };
}

/** Sends a control message for the view's document. Returns the answer, even if that is a refusal. */
export async function invokeBoundControl<Value>(bridge: Bridge, channel: string, fields: object = {}) {
  await getRuntimeBootstrap(bridge);
  const binding = requireCurrentDocumentBinding(bridge);
  const answer = await bridge.line.invoke<SlidesIpcResult<Value>>(channel, { ...fields, ...binding.identity });
  assertCurrentDocumentBinding(bridge, binding, "The native Slides control response");
  return answer;
}
