/** The bridge script of the slides page, through which it exchanges all messages with the main process. */
import type { BridgeHost } from "@quorvel/desktop";
import { connect } from "./connect.ts";

declare const desktopBridge: BridgeHost;

const { globals, recordTrustedInput } = connect(desktopBridge);
for (const [name, api] of Object.entries(globals)) desktopBridge.expose(name, api);

function onInput({ isTrusted, type }: Event): void {
  if (!isTrusted) return;
  if (document.hasFocus()) recordTrustedInput();
  // The main process ignores input in a page without the focus. This press gives the page the focus only afterwards, so
  // its release is reported instead.
  else if (type === "pointerdown") addEventListener("pointerup", onInput, { capture: true, once: true });
}
addEventListener("pointerdown", onInput, { capture: true, passive: true });
addEventListener("keydown", onInput, { capture: true });
