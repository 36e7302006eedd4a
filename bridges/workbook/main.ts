/** The bridge script of a workbook's page: its only way to the main process. */
import type { BridgeHost } from "@quorvel/desktop";
import { runUnobserved } from "../../shared/index.ts";
import { WORKBOOK_CHANNELS } from "../../shared/workbook/index.ts";
import { connect } from "./connect.ts";

declare const desktopBridge: BridgeHost;

desktopBridge.expose("workbookHost", connect(desktopBridge));

/** Clipboard and fact-checks are open only to a page whose user has just done something. */
function onInput({ isTrusted, type }: Event): void {
  if (!isTrusted) return;
  const isPress = type !== "copy" && type !== "cut" && type !== "paste";
  // The press that brings the focus here comes before it, and would not be believed. Its release comes after.
  if (type === "pointerdown" && !document.hasFocus())
    addEventListener("pointerup", onInput, { capture: true, once: true });
  else {
    runUnobserved(() => desktopBridge.invoke(WORKBOOK_CHANNELS.recordClipboardInput));
    if (isPress) runUnobserved(() => desktopBridge.invoke(WORKBOOK_CHANNELS.recordFactCheckInput));
  }
}
for (const type of ["pointerdown", "keydown", "copy", "cut", "paste"])
  addEventListener(type, onInput, { capture: true, passive: true });
