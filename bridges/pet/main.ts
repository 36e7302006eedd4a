/** The bridge script of the pet's page. The page receives the pet's state, and reports what the person does with it. */
import type { BridgeHost } from "@quorvel/desktop";
import { PET_CHANNELS } from "../../shared/desktop/index.ts";

declare const desktopBridge: BridgeHost;

desktopBridge.expose("desktopPet", {
  onState: (listener: (state: unknown) => void) => void desktopBridge.on(PET_CHANNELS.state, listener),
  tell: (notice: unknown) => desktopBridge.send(PET_CHANNELS.notice, notice),
  act: (action: unknown) => desktopBridge.invoke(PET_CHANNELS.action, action),
});
