import { ended } from "../../../../shared/index.ts";
import { sendSlidesEvent } from "../messages/outgoing.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";

/** A document that was opened for an editor which doesn't show it yet. The page isn't told of it before the commit. */
export interface ProvisionalDocument {
  readonly accessToken: string;
  readonly viewToken: string;
  commit(): void;
  releaseIfUncommitted(): Promise<void>;
}

export async function openProvisionally(
  host: SlidesHost,
  editor: Editor,
  path: string,
  fitWidthPx: number,
): Promise<ProvisionalDocument> {
  const { workspace } = host;
  const { accessToken } = await workspace.open(editor.actor, { path, fitWidthPx });
  let isCommitted = false;
  try {
    const { viewToken } = await workspace.attachView(accessToken, {
      viewId: editor.actor.actorId,
      fitWidthPx,
      sink: (event) => (isCommitted ? sendSlidesEvent(host, editor, event) : undefined),
    });
    return {
      accessToken,
      viewToken,
      commit() {
        isCommitted = true;
      },
      async releaseIfUncommitted() {
        if (isCommitted) return;
        try {
          await workspace.detachView(viewToken);
        } finally {
          // If it stayed open, the document would lock its file until the program ends.
          await release(host, accessToken);
        }
      },
    };
  } catch (error) {
    await release(host, accessToken);
    throw error;
  }
}

async function release({ workspace }: SlidesHost, accessToken: string): Promise<void> {
  const close = await workspace.beginCloseAccess(accessToken, "window-create-failed");
  if (close.status === "closed") return;
  await ended(workspace.cancelAccessClose(close.handle));
  throw new Error("Provisional document became dirty or busy before it could be released");
}
