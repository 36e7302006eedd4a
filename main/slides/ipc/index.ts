/**
 * The main process's end of the connection to the slides pages. It determines which pages may send requests, which
 * ones, and how large data is transferred. The host creates one of each:
 *
 *     const registry = new WebContentsRegistry();
 *     const pictures = new ViewPictures((id, message) => pageOf(id)?.send(SLIDES_CHANNELS.pictures, message));
 *     const router = new NativeSlidesIpcRouter({ workspace, registry, pictures, publicApi, sendEvent, ... });
 *     const broker = new PptxResourceStreamBroker({ spoolRoot });
 *     const ports = createResourcePorts({ workspace, registry, pictures, broker, isEditor, flushForExport });
 *
 * and handles each of `NATIVE_SLIDES_CHANNELS` with `router.invoke(channel, toRouterEvent(sender), payload)`.
 */
export { ViewPictures } from "./pictures.ts";
export { randomToken } from "./random-token.ts";
export {
  contractStamp,
  editorActorId,
  newPathGrant,
  newViewEpoch,
  type PathGrant,
  type WebContentsEntry,
  WebContentsRegistry,
  WebContentsRegistryError,
} from "./registry.ts";
export { NativeSlidesIpcRouter } from "./router/router.ts";
export type { RouterOptions } from "./router/state.ts";
export { type RouterEvent, toRouterEvent } from "./router-event.ts";
export { RendererLocationPolicy } from "./session/location-policy.ts";
export { configureSlidesSession } from "./session/view-session.ts";
export { PptxResourceStreamBroker } from "./streams/broker.ts";
export type { ResourceStreamLease, ResourceStreamOwner } from "./streams/jobs.ts";
export { createResourcePorts, streamOwner } from "./streams/ports.ts";
