/** Handles a page's clipboard requests. Each needs a recent key press or click in that page. */
import { spendTrustedInput } from "../input/trusted-input.ts";
import { pngForPage } from "../media/png-for-page.ts";
import type { PlatformMethods } from "../platform/methods.ts";

export const clipboardMethods = {
  async clipboardExternal(call) {
    if (!spendTrustedInput(call)) {
      throw new Error("Clipboard reading requires a focused editor and recent trusted input");
    }
    const content = await call.host.clipboard.content();
    return content.kind === "image" ? { kind: "image", ...(await pngForPage(call, content.png)) } : content;
  },

  async nativeClipboard(call, operation) {
    const { page } = call.editor;
    if (page.isDestroyed) return;
    if (!(spendTrustedInput(call) && (await page.edit(operation)))) {
      throw new Error("Clipboard editing requires a focused editor and recent trusted input");
    }
  },
} satisfies PlatformMethods;
