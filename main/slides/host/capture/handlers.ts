/** A still of a screen or a window, for an editor whose user has just asked for one. */
import { takeStill } from "../../../base/index.ts";
import { spendTrustedInput } from "../input/trusted-input.ts";
import { pngForPage } from "../media/png-for-page.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";

export const captureHandlers = {
  requestDisplayCaptureGrant(caller, { kinds }) {
    const { host, editor, entry } = caller;
    return spendTrustedInput(caller) ? { grant: host.displayCapture.grant(editor.id, entry.viewEpoch, kinds) } : null;
  },

  async captureDisplay(caller, request) {
    const { host, editor, entry } = caller;
    const grant = host.displayCapture.spend(editor.id, entry.viewEpoch, request.grant);
    if (!grant || !editor.page.isFocused) throw new Error("Display capture requires a focused editor and its grant");
    const png = await takeStill(host.options.app, editor, grant.kinds);
    return png ? pngForPage(caller, png) : null;
  },
} satisfies InternalHandlers;
