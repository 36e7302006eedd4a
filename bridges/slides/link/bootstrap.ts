/** How a view comes by its document: it opens or resumes once, and the host then sends its runtime bootstrap. */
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

/** The first call's outcome is every call's: a view whose open was refused recovers only by being rebuilt. */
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

/** A refusal is thrown. */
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

/** Called when work is asked for. What it answers is called when the work's turn has come, and fails after a switch. */
export function captureDocumentBinding(bridge: Bridge): () => Promise<Binding> {
  const captured = bridge.binding;
  return async () => {
    await getRuntimeBootstrap(bridge);
    const binding = captured ?? requireCurrentDocumentBinding(bridge);
    assertCurrentDocumentBinding(bridge, binding);
    return binding;
  };
}

/** Sends a control message under the view's binding, and answers what came back, a refusal included. */
export async function invokeBoundControl<Value>(bridge: Bridge, channel: string, fields: object = {}) {
  await getRuntimeBootstrap(bridge);
  const binding = requireCurrentDocumentBinding(bridge);
  const answer = await bridge.line.invoke<SlidesIpcResult<Value>>(channel, { ...fields, ...binding.identity });
  assertCurrentDocumentBinding(bridge, binding, "The native Slides control response");
  return answer;
}
