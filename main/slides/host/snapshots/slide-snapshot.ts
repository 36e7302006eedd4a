/** Has a slide drawn as a picture, by the page of an editor that shows its document. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { SLIDES_CHANNELS, type SlideSnapshot } from "../../../../pptx-runtime/contract/index.ts";
import type { WorkspaceRenderSlide } from "../../../../pptx-runtime/workspace/index.ts";
import { deferred, withDeadline } from "../../../../shared/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { editorsOfDocument } from "../state/lookups.ts";

const SNAPSHOT_TIMEOUT_MS = 8000;
const NOT_OPEN = "editor window is not open";

const requestId = z.string().min(1);
const snapshotReply = z.union([
  z.object({ requestId, error: z.string().min(1) }),
  z.object({ requestId, pngBase64: z.string(), width: z.number(), height: z.number() }),
]);

export class SnapshotTimeoutError extends Error {
  constructor() {
    super("snapshot timed out");
  }
}

/** Requests a picture. An editor draws one at a time, and the time limit begins when its turn comes. */
export async function requestSlideSnapshot(
  host: SlidesHost,
  documentId: string,
  slide: WorkspaceRenderSlide,
  timeoutMs = SNAPSHOT_TIMEOUT_MS,
): Promise<SlideSnapshot> {
  const editor = editorsOfDocument(host, documentId).find(({ containedAccess }) => containedAccess === undefined);
  if (!editor) throw new Error(NOT_OPEN);
  return editor.snapshotTurn.run(() => draw(host, editor, slide, timeoutMs));
}

async function draw(host: SlidesHost, { page }: Editor, slide: WorkspaceRenderSlide, timeoutMs: number) {
  if (page.isDestroyed) throw new Error(NOT_OPEN);
  const asked = randomUUID();
  const outcome = deferred<SlideSnapshot>();
  const subscriptions = [
    page.on("destroyed", () => outcome.reject(new Error(NOT_OPEN))),
    host.options.app.messages.on(SLIDES_CHANNELS.snapshotResult, (sender, payload) => {
      const reply = sender.page === page ? snapshotReply.safeParse(payload).data : undefined;
      if (reply?.requestId !== asked) return;
      if ("error" in reply) outcome.reject(new Error(reply.error));
      else outcome.resolve({ pngBase64: reply.pngBase64, width: reply.width, height: reply.height });
    }),
  ];
  try {
    page.send(SLIDES_CHANNELS.snapshotRequest, { requestId: asked, slide: host.pictures.byReference(page.id, slide) });
    return await withDeadline(outcome.promise, timeoutMs, () => {
      throw new SnapshotTimeoutError();
    });
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe();
  }
}
