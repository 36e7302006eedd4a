/** All that the cloud-document service's page gets: one request, and a marker that tells it from a plain browser. */
import type { BridgeHost } from "@quorvel/desktop";
import { TESSARY_CHANNEL } from "../../shared/desktop/index.ts";

declare const desktopBridge: BridgeHost;

desktopBridge.expose("tessaryBridge", {
  invoke: (action: unknown, payload: unknown) => desktopBridge.invoke(TESSARY_CHANNEL, action, payload),
});
desktopBridge.expose("tessaryHost", "DESKTOP");
