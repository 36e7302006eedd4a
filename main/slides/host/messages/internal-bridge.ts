/** Checks the private requests and one-way messages of a bridge script before they reach a handler. */
import {
  checkInternalCall,
  type InternalRequest,
  type PptxInternalReplyEnvelope,
  parsePptxInternalInvokeEnvelope,
  parsePptxInternalSendEnvelope,
  SLIDES_INTERNAL_BRIDGE_SCHEMA_V1,
} from "../../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import { contractStamp, type RouterEvent } from "../../ipc/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { logProtocol } from "../state/log.ts";
import { requireEditor } from "../state/lookups.ts";
import type { Caller, IncomingMethod, InternalHandlers } from "./internal-handlers.ts";

export async function invokeInternalBridge(
  host: SlidesHost,
  handlers: InternalHandlers,
  event: RouterEvent,
  payload: unknown,
): Promise<PptxInternalReplyEnvelope> {
  const caller = identify(host, event);
  const stamp = contractStamp(caller.entry);
  const envelope = parsePptxInternalInvokeEnvelope(payload, stamp);
  if (!envelope) throw new Error("The internal Slides envelope is invalid or stale");
  const call = checkInternalCall("invoke", caller.entry.role, envelope);
  if (call === "unauthorized") throw new Error("The internal Slides method is not authorized");
  if (call === "invalid") throw new Error("The internal Slides request failed schema validation");
  const result = await dispatch(handlers, caller, "method", call);
  const answer = SLIDES_INTERNAL_BRIDGE_SCHEMA_V1[call.method].response.safeParse(result);
  if (!answer.success) throw new Error("The internal Slides response failed schema validation");
  return { ...stamp, requestId: envelope.requestId, value: answer.data };
}

/** Handles a one-way message. A refusal is only logged, and a repeated message is ignored. */
export async function takeInternalSend(
  host: SlidesHost,
  handlers: InternalHandlers,
  event: RouterEvent,
  payload: unknown,
): Promise<void> {
  try {
    const caller = identify(host, event);
    const envelope = parsePptxInternalSendEnvelope(payload, contractStamp(caller.entry));
    if (!envelope) throw new Error("The internal Slides send envelope is invalid or stale");
    const call = checkInternalCall("send", caller.entry.role, envelope);
    if (call === "unauthorized") throw new Error("The internal Slides send is not authorized");
    if (call === "invalid") throw new Error("The internal Slides send failed schema validation");
    const { clientSequences } = caller.editor;
    if (envelope.clientSequence <= (clientSequences.get(call.method) ?? 0)) return;
    clientSequences.set(call.method, envelope.clientSequence);
    await dispatch(handlers, caller, "send", call);
  } catch (error) {
    logProtocol(`rejected internal send: ${errorMessage(error)}`, "WARN");
  }
}

function identify(host: SlidesHost, event: RouterEvent): Caller {
  return { host, entry: host.registry.validateSender(event), editor: requireEditor(host, event.webContentsId) };
}

function dispatch<Method extends IncomingMethod>(
  handlers: InternalHandlers,
  caller: Caller,
  noun: "method" | "send",
  { method, request }: { readonly method: Method; readonly request: InternalRequest<Method> },
): unknown {
  const handler = handlers[method];
  if (!handler) throw new Error(`The internal Slides ${noun} has no Phase 3 handler`);
  return handler(caller, request);
}
