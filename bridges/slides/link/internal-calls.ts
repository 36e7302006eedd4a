/** Sends requests and one-way messages that the page itself can't send. */
import {
  type InternalMethod,
  type InternalRequest,
  type InternalResponse,
  parsePptxInternalReplyEnvelope,
  SLIDES_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { ended } from "../../../shared/index.ts";
import { getRuntimeBootstrap } from "./bootstrap.ts";
import { type Bridge, nextSequence } from "./state.ts";

export function newRequestId(): string {
  return `request:${crypto.randomUUID()}`;
}

export async function invokeInternalBridge<Method extends InternalMethod<"invoke">>(
  bridge: Bridge,
  method: Method,
  request: InternalRequest<Method>,
): Promise<InternalResponse<Method>> {
  await getRuntimeBootstrap(bridge);
  const requestId = newRequestId();
  const envelope = { ...bridge.stamp, requestId, method, request };
  const reply = await bridge.line.invoke<{ value: InternalResponse<Method> }>(SLIDES_CHANNELS.internalInvoke, envelope);
  if (parsePptxInternalReplyEnvelope(reply, bridge.stamp)?.requestId === requestId) return reply.value;
  throw new Error("The internal Slides response envelope is invalid");
}

type Send<Result> = <Method extends InternalMethod<"send">>(
  bridge: Bridge,
  method: Method,
  request: InternalRequest<Method>,
) => Result;

/** Sends a report at once, even if the bootstrap never arrived. */
export const dispatchInternalSend: Send<void> = (bridge, method, request) => {
  const clientSequence = nextSequence(bridge.internalSendSequences, method);
  bridge.line.host.send(SLIDES_CHANNELS.internalSend, { ...bridge.stamp, clientSequence, method, request });
};

/** Sends a report after the bootstrap. Only fails if that does. */
export const sendInternalBridge: Send<Promise<void>> = async (bridge, method, request) => {
  await getRuntimeBootstrap(bridge);
  dispatchInternalSend(bridge, method, request);
};

/** Sends a message whose result doesn't matter. */
export const notifyHost: Send<void> = (bridge, method, request) => {
  void ended(sendInternalBridge(bridge, method, request));
};
