/**
 * Handles a page's messages about a flush: it applies the flush, returns the receipt and, for a close, reports that it
 * has released the document.
 */
import { randomToken } from "../../ipc/index.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";

export const flushAnswers = {
  async applyRendererFlush({ host, editor, entry }, { handle, expectedRevision }) {
    const viewToken = host.registry.requireView(entry);
    const { revisionAfter, stateId } = await host.workspace.applyRendererFlush(handle, { viewToken, expectedRevision });
    const receipt = randomToken("renderer-flush-receipt", 16);
    if (editor.flush?.handle === handle) editor.flush.receipt = receipt;
    return { revision: revisionAfter, stateId, receipt };
  },

  rendererFlushAck({ editor: { flush, viewEpoch } }, { handle, receipt }) {
    if (flush?.receipt !== receipt) throw new Error("The renderer flush receipt is invalid or stale");
    if (!flush.acknowledge("flush", handle, viewEpoch)) {
      throw new Error("The renderer flush acknowledgement is invalid or stale");
    }
  },

  detachAck({ editor }, { handle, viewEpoch }) {
    if (!editor.flush?.acknowledge("detach", handle, viewEpoch)) {
      throw new Error("The renderer detach acknowledgement is invalid or stale");
    }
  },

  rendererFlushFailed({ editor: { flush } }, { handle, reason }) {
    if (flush?.handle !== handle) throw new Error("The renderer flush failure is invalid or stale");
    flush.fail(new Error(`Renderer flush failed: ${reason}`));
  },
} satisfies InternalHandlers;
