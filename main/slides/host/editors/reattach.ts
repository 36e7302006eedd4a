import { SLIDES_FIT_WIDTH_PX } from "../../../../pptx-runtime/contract/index.ts";
import { sendSlidesEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { requireEntry } from "../state/lookups.ts";

/** Connects a new page to the document and the undo history of a crashed one. */
export async function reattach(host: SlidesHost, editor: Editor, access: string, viewId: string): Promise<void> {
  const { viewToken } = await host.workspace.reattachCrashContainedView(access, {
    viewId,
    fitWidthPx: SLIDES_FIT_WIDTH_PX,
    sink: (event) => sendSlidesEvent(host, editor, event),
  });
  const entry = requireEntry(host, editor);
  host.registry.bindAccess(entry, access);
  host.registry.bindView(entry, viewToken);
}
