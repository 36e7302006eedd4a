/**
 * Opens the attachments of messages. Presentations and workbooks open as the thread's copies, and all other files as
 * they were sent.
 */
import type { AttachmentBlock, ChatMessage } from "../../../shared/conversation/index.ts";
import { errorCode } from "../../../shared/index.ts";
import { extensionOf } from "../../rich-content/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { openAttachmentPreview, openThreadFile } from "../previews/index.ts";
import { openThreadPresentationLink, surfaceControl } from "../slides/index.ts";
import { findThread } from "../threads/index.ts";
import { t } from "./texts.ts";

/** `position` is the attachment's position among those of the message. */
export function openMessageAttachment(
  threadId: string,
  message: ChatMessage,
  block: AttachmentBlock,
  position: number,
): void {
  const extension = block.type === "file" && extensionOf(block.fileName);
  const blockIndex = message.contentBlocks?.indexOf(block) ?? -1;
  if (extension === "pptx" && surfaceControl()) openThreadPresentationLink(threadId, block.url);
  else if (extension === "xlsx") void openWorkbookCopy(threadId, block.url);
  else if (blockIndex >= 0) {
    const title = block.type === "file" ? block.fileName : t.picture({ n: position + 1 });
    openAttachmentPreview({ threadId, messageId: message.id, blockIndex, title, attachmentKind: block.type });
  }
}

/** Opens the thread's copy of a workbook. `lostCopy` is the request id of a deleted copy, which is restored first. */
async function openWorkbookCopy(threadId: string, attachmentUrl: string, lostCopy?: string): Promise<void> {
  try {
    const { copyPath } = await (lostCopy
      ? callBackend("restoreCopy", { body: { threadId, requestId: lostCopy, confirmed: true } })
      : callBackend("copyAttachment", { body: { threadId, attachmentUrl, idempotencyKey: crypto.randomUUID() } }));
    openThreadFile(threadId, copyPath, { userInitiated: true });
  } catch (error) {
    showExcelOpenFailure(error, threadId, attachmentUrl);
  }
}

function showExcelOpenFailure(error: unknown, threadId: string, url: string): void {
  const isMissing = errorCode(error) === "COPY_MISSING";
  const binding = findThread(threadId)?.coWritingCopies?.find(({ source }) => source.path === url);
  const restore = binding && { label: t.restoreFile(), run: () => openWorkbookCopy(threadId, url, binding.requestId) };
  reportErrorToast(error, {
    fallbackTitle: isMissing ? t.copyMissing() : t.workbookFailed(),
    fallbackMessage: t.tryLater(),
    duration: 10_000,
    titleAction: isMissing ? restore : { label: t.retry(), run: () => openWorkbookCopy(threadId, url) },
  });
}
