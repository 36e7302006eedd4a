/** Connects each channel to its handler. */
import type { Unsubscribe } from "@quorvel/desktop";
import {
  NATIVE_SLIDES_CHANNELS,
  SLIDES_CHANNELS,
  SLIDES_CONTROL_CHANNELS,
} from "../../../../pptx-runtime/contract/index.ts";
import { deferred, orElse } from "../../../../shared/index.ts";
import { createResourcePorts, type RouterEvent, toRouterEvent } from "../../ipc/index.ts";
import { sendFirstSlide } from "../documents/switch.ts";
import { flushEditor } from "../flush/flush.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { requireEditor } from "../state/lookups.ts";
import { invokeInternalBridge, takeInternalSend } from "./internal-bridge.ts";
import type { InternalHandlers } from "./internal-handlers.ts";
import { sendRuntimeBootstrap } from "./outgoing.ts";

export function registerIpc(host: SlidesHost, handlers: InternalHandlers): Unsubscribe {
  const { messages } = host.options.app;
  const { workspace, registry, pictures, streams: broker } = host;
  const ports = createResourcePorts({
    workspace,
    registry,
    pictures,
    broker,
    isEditor: (id) => host.editors.has(id),
    flushForExport: (id) => flushEditor(host, requireEditor(host, id), "export"),
  });
  const registrations = [
    ...NATIVE_SLIDES_CHANNELS.map((channel) =>
      messages.handle(channel, (sender, payload) => route(host, channel, toRouterEvent(sender), payload)),
    ),
    messages.handle(SLIDES_CHANNELS.internalInvoke, (sender, payload) =>
      invokeInternalBridge(host, handlers, toRouterEvent(sender), payload),
    ),
    messages.on(SLIDES_CHANNELS.internalSend, (sender, payload) =>
      takeInternalSend(host, handlers, toRouterEvent(sender), payload),
    ),
    messages.handlePorts(SLIDES_CHANNELS.resourceIngress, (sender, ...opening) =>
      ports.ingress(toRouterEvent(sender), ...opening),
    ),
    messages.handlePorts(SLIDES_CHANNELS.resourceEgress, (sender, ...opening) =>
      ports.egress(toRouterEvent(sender), ...opening),
    ),
  ];
  return () => {
    for (const unregister of registrations) unregister();
  };
}

async function route(host: SlidesHost, channel: string, event: RouterEvent, payload: unknown) {
  const result = await host.router.invoke(channel, event, payload);
  if (channel === SLIDES_CONTROL_CHANNELS.open || channel === SLIDES_CONTROL_CHANNELS.resume) {
    const editor = host.editors.get(event.webContentsId);
    if (!result.ok) {
      const reason = `${result.error.code} ${result.error.message}`.trimEnd();
      logHost(`${channel} failed: ${reason}`, "ERROR");
      if (editor) noteFailedOpen(editor, reason);
    } else if (editor) {
      delete editor.openError;
      // A file is only added once it was opened, since nobody needs to return to a broken one.
      if (!editor.file.untitled) void host.recentFiles.add(editor.file.path);
      sendRuntimeBootstrap(host, editor);
      // If a slide can't be drawn, that is reported when the page requests all slides.
      if (channel === SLIDES_CONTROL_CHANNELS.open) orElse(() => sendFirstSlide(host, editor), undefined);
    }
  }
  return result;
}

/** Reports a failed open to the callers that wait for it. The page may try again, so later callers wait for that. */
function noteFailedOpen(editor: Editor, reason: string): void {
  editor.openError = new Error(`PPTX open failed: ${reason}`);
  editor.mounted.reject(editor.openError);
  editor.mounted = deferred();
}
