import type { HostedEditorIdentity } from "../../../editor-surface/index.ts";
import { sendPublicApiEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { requireHosted } from "../state/hosted.ts";
import { isClipboardCommand, menuShortcuts, pptxMenuCommandForInput } from "./accelerators.ts";

export function routeMenuKeys(host: SlidesHost, editor: Editor): void {
  editor.page.interceptKeys(menuShortcuts());
  editor.page.on("input", (input) => {
    // If the page has received the key already, before the browser knew the shortcuts, the page handles it.
    const command = input.type === "keyDown" && input.intercepted && pptxMenuCommandForInput(input);
    // An editor that is being saved and released ignores all input, including these keys.
    if (!command || editor.hosted?.reclaiming) return;
    // The page's bridge script doesn't see this key, so it is recorded here as an input that permits access to the
    // clipboard.
    if (isClipboardCommand(command)) host.trustedInput.record(editor.id);
    sendPublicApiEvent(host, editor, "onMenuCommand", command);
  });
}

/** Saves as if the person had pressed the key in the editor, and not beside it. */
export function pressSave(host: SlidesHost, identity: HostedEditorIdentity): void {
  sendPublicApiEvent(host, requireHosted(host, identity).editor, "onMenuCommand", "save");
}
