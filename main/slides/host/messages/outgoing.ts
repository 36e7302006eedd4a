/** Sends the host's messages to pages. A message for a page that has gone or has no document is dropped. */
import {
  checkInternalCall,
  type InternalMethod,
  type InternalRequest,
  isSlidesWireEvent,
  NATIVE_SLIDES_API_EVENT_CHANNEL,
  NATIVE_SLIDES_EVENT_CHANNEL,
  PHASE3_PUBLIC_CONTRACT_HASH,
  PHASE3_RUNTIME_CAPABILITIES,
  SLIDES_CHANNELS,
  type SlidesEvent,
  type SlidesEventArgs,
  type SlidesEventEnvelope,
  type SlidesInternalEventEnvelope,
  type SlidesPublicApiEventEnvelope,
  type SlidesRuntimeBootstrap,
} from "../../../../pptx-runtime/contract/index.ts";
import type { WorkspaceEvent } from "../../../../pptx-runtime/workspace/index.ts";
import { contractStamp } from "../../ipc/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logProtocol } from "../state/log.ts";
import { metricsOf } from "../state/lookups.ts";
import { noteWorkspaceEvent } from "../surface/events.ts";

/** Tells the page its present binding, after an open, a resume or a document switch. */
export function sendRuntimeBootstrap(host: SlidesHost, editor: Editor): void {
  const binding = bindingOf(host, editor);
  if (!binding) return;
  editor.page.send(SLIDES_CHANNELS.bootstrap, {
    ...contractStamp(editor),
    ...binding,
    role: editor.role,
    aiSettingsRevision: host.aiSettingsRevision,
    capabilities: PHASE3_RUNTIME_CAPABILITIES,
  } satisfies SlidesRuntimeBootstrap);
}

export function sendPublicApiEvent<Name extends SlidesEvent>(
  host: SlidesHost,
  editor: Editor,
  name: Name,
  ...given: SlidesEventArgs<Name>
): void {
  const binding = bindingOf(host, editor);
  if (!binding) return;
  const args = given.map((arg) => host.pictures.listByReference(editor.id, arg));
  if (!isSlidesWireEvent(name, args)) {
    logProtocol(`dropped invalid ${name} event payload`, "WARN");
    return;
  }
  editor.page.send(NATIVE_SLIDES_API_EVENT_CHANNEL, {
    contractHash: PHASE3_PUBLIC_CONTRACT_HASH,
    viewEpoch: editor.viewEpoch,
    documentId: binding.documentId,
    bindingGeneration: binding.bindingGeneration,
    eventSequence: ++editor.publicApiEventSequence,
    name,
    args: args.map((arg) => host.pictures.listByNumber(editor.id, arg)),
  } satisfies SlidesPublicApiEventEnvelope);
}

export function sendSlidesEvent(host: SlidesHost, editor: Editor, event: WorkspaceEvent): void {
  const bindingGeneration = host.registry.getForHost(editor.id)?.bindingGeneration;
  if (bindingGeneration === undefined) return;
  editor.page.send(NATIVE_SLIDES_EVENT_CHANNEL, {
    contractHash: PHASE3_PUBLIC_CONTRACT_HASH,
    viewEpoch: editor.viewEpoch,
    bindingGeneration,
    event,
  } satisfies SlidesEventEnvelope);
  noteWorkspaceEvent(host, editor, event);
}

/** Sends an event. False if the page has gone, or if the event isn't meant for its role. */
export function sendInternalEvent<Method extends InternalMethod<"event">>(
  { registry }: SlidesHost,
  editor: Editor,
  method: Method,
  event: InternalRequest<Method>,
): boolean {
  const checked = checkInternalCall("event", editor.role, { method, request: event });
  if (checked === "unauthorized" || !registry.getForHost(editor.id)) return false;
  if (checked === "invalid") throw new Error(`The internal Slides ${method} event failed schema validation`);
  editor.page.send(SLIDES_CHANNELS.internalEvent, {
    ...contractStamp(editor),
    eventSequence: ++editor.internalEventSequence,
    method,
    event: checked.request,
  } satisfies SlidesInternalEventEnvelope);
  return true;
}

function bindingOf(host: SlidesHost, editor: Editor) {
  const bindingGeneration = host.registry.getForHost(editor.id)?.bindingGeneration;
  const metrics = metricsOf(host, editor);
  if (bindingGeneration === undefined || !metrics) return undefined;
  return { documentId: metrics.documentId, revision: metrics.revision, stateId: metrics.stateId, bindingGeneration };
}
