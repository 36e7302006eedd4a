/** The slides page's bridge script: all that the page and the main process say to each other passes through it. */
import type { BridgeHost } from "@quorvel/desktop";
import { connect } from "./connect.ts";

declare const desktopBridge: BridgeHost;

const { globals, recordTrustedInput } = connect(desktopBridge);
for (const [name, api] of Object.entries(globals)) desktopBridge.expose(name, api);

const onInput = ({ isTrusted }: Event) => isTrusted && recordTrustedInput();
addEventListener("pointerdown", onInput, { capture: true, passive: true });
addEventListener("keydown", onInput, { capture: true });
