/**
 * The bridge script of the cloud-document service's page. It has a single request, and a marker by which the page
 * recognises this program.
 */
import type { BridgeHost } from "@quorvel/desktop";
import { TESSARY_CHANNEL } from "../../shared/desktop/index.ts";

declare const desktopBridge: BridgeHost;

desktopBridge.expose("tessaryBridge", {
  invoke: (action: unknown, payload: unknown) => desktopBridge.invoke(TESSARY_CHANNEL, action, payload),
});
desktopBridge.expose("tessaryHost", "DESKTOP");
