/** Reports a save into a conversation's output folder, with a receipt that only the backend can read. */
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

/**
 * Reports a save and returns the receipt. This is a part of the save, so it is complete when the agent's tool returns.
 */
export function publishSavedDocument(host: SlidesHost, { ownerActorId, ...saved }: DocumentSaved): string | undefined {
  const { documentId, path, sourceRevision: revision } = saved;
  const origin = ownerActorId === undefined ? undefined : host.saveOrigins.get(ownerActorId);
  if (!origin || !liesInFolder(path, join(origin.workspacePath, "output"))) return undefined;
  if (!registerWatermarkSkip(path)) logHost(`watermark skip registration failed: ${basename(path)}`, "WARN");

  // The backend sorts a thread's receipts by their times, so each must be later than the one before.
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
