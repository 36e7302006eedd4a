/** The bridge script of the page that asks about a close. */
import type { BridgeHost } from "@quorvel/desktop";
import {
  CLOSE_DIALOG_CHANNELS,
  isPptxCloseDialogRequest,
  type PptxCloseDialogBridge,
  type PptxCloseDialogRequest,
} from "../../shared/surfaces/index.ts";

declare const desktopBridge: BridgeHost;

const listeners = new Set<(request: PptxCloseDialogRequest) => void>();
let latest: PptxCloseDialogRequest | undefined;

desktopBridge.on(CLOSE_DIALOG_CHANNELS.request, (request) => {
  if (!isPptxCloseDialogRequest(request)) return;
  latest = request;
  for (const listener of listeners) listener(request);
});

desktopBridge.expose("pptxCloseDialog", {
  subscribe(listener) {
    listeners.add(listener);
    if (latest) listener(latest);
    return () => void listeners.delete(listener);
  },
  choose: (requestId, action) => desktopBridge.send(CLOSE_DIALOG_CHANNELS.action, { requestId, action }),
} satisfies PptxCloseDialogBridge);
