/** A save into a conversation's output folder is made known, with a receipt that only the backend can read. */
import * as crypto from "node:crypto";
import { basename, join } from "node:path";
import { liesInFolder } from "../../../../machine/index.ts";
import type { DocumentSaved } from "../../../../pptx-runtime/workspace/index.ts";
import { issuePptxSaveReceipt } from "../../../../shared/office-tokens/index.ts";
import { emitHosted } from "../../../editor-surface/index.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { editorsOfDocument } from "../state/lookups.ts";
import { registerWatermarkSkip } from "./watermark-skip.ts";

/** Returns the receipt. It runs within the save, so all of this has happened when an agent's tool answers. */
export function publishSavedDocument(host: SlidesHost, { ownerActorId, ...saved }: DocumentSaved): string | undefined {
  const { documentId, path, sourceRevision: revision } = saved;
  const origin = ownerActorId === undefined ? undefined : host.saveOrigins.get(ownerActorId);
  if (!origin || !liesInFolder(path, join(origin.workspacePath, "output"))) return undefined;
  if (!registerWatermarkSkip(path)) logHost(`watermark skip registration failed: ${basename(path)}`, "WARN");

  // The backend orders a thread's receipts by their times.
  const { threadId } = origin;
  const savedAt = Math.max(saved.savedAt, (host.threadSavedAt.get(threadId) ?? 0) + 1);
  host.threadSavedAt.set(threadId, savedAt);
  const receipt = issuePptxSaveReceipt(crypto, host.processSecret, threadId, { ...saved, savedAt });

  // The editors are found by the document instead of its path, since they don't know the new path after a redirected
  // save yet.
  for (const { actor, hosted } of editorsOfDocument(host, documentId)) {
    if (actor.actorId !== ownerActorId) continue;
    emitHosted(hosted, { kind: "document-saved", documentId, path, revision, threadId, receipt });
  }
  return receipt;
}
