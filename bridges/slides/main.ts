/** The bridge script of the slides page, through which it exchanges all messages with the main process. */
import type { BridgeHost } from "@quorvel/desktop";
import { connect } from "./connect.ts";

declare const desktopBridge: BridgeHost;

const { globals, recordTrustedInput } = connect(desktopBridge);
for (const [name, api] of Object.entries(globals)) desktopBridge.expose(name, api);

function onInput({ isTrusted, type }: Event): void {
  if (!isTrusted) return;
  if (document.hasFocus()) recordTrustedInput();
  // The press that brings the focus here comes before it, and would not be believed. Its release comes after.
  else if (type === "pointerdown") addEventListener("pointerup", onInput, { capture: true, once: true });
}
addEventListener("pointerdown", onInput, { capture: true, passive: true });
addEventListener("keydown", onInput, { capture: true });
