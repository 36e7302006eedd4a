/** The bridge script of a workbook's page: its only way to the main process. */
import type { BridgeHost } from "@quorvel/desktop";
import { runUnobserved } from "../../shared/index.ts";
import { WORKBOOK_CHANNELS } from "../../shared/workbook/index.ts";
import { connect } from "./connect.ts";

declare const desktopBridge: BridgeHost;

desktopBridge.expose("workbookHost", connect(desktopBridge));

/** Reports input of the person. The page can only use the clipboard and request fact checks shortly after that. */
function onInput({ isTrusted, type }: Event): void {
  if (!isTrusted) return;
  const isPress = type !== "copy" && type !== "cut" && type !== "paste";
  // The main process ignores input in a page without the focus. This press gives the page the focus only afterwards, so
  // its release is reported instead.
  if (type === "pointerdown" && !document.hasFocus())
    addEventListener("pointerup", onInput, { capture: true, once: true });
  else {
    runUnobserved(() => desktopBridge.invoke(WORKBOOK_CHANNELS.recordClipboardInput));
    if (isPress) runUnobserved(() => desktopBridge.invoke(WORKBOOK_CHANNELS.recordFactCheckInput));
  }
}
for (const type of ["pointerdown", "keydown", "copy", "cut", "paste"])
  addEventListener(type, onInput, { capture: true, passive: true });
