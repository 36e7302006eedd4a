import { type Attachment, EXAMPLE_PREFIX, UPLOAD_PREFIX } from "../../../shared/conversation/index.ts";
import { isSamePath, resolveInProject, toProjectRelativePath } from "../../../shared/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { navigateTo, openThreadId, threadPath } from "../base/index.ts";
import { closePreviewTab, type Opening, openPreviewTab, previewTab } from "../panel/index.ts";
import { showDeckTab, surfaceControl } from "../slides/index.ts";
import { awaitAskedFile } from "../surfaces/index.ts";
import { findThread } from "../threads/index.ts";
import { keepNewWorkbook, opensInEditor } from "../workbooks/index.ts";
import { t } from "./texts.ts";

/**
 * Whether a file lies outside the thread's project, for instance because the person has saved a presentation elsewhere.
 */
function isOwnFile(path: string, projectPath: string | undefined): boolean {
  const isAddress = [UPLOAD_PREFIX, EXAMPLE_PREFIX].some((prefix) => path.startsWith(prefix));
  return projectPath !== undefined && !isAddress && toProjectRelativePath(path, projectPath) === undefined;
}

/**
 * Opens a file beside its thread, in an editor if there is one for it. Relative paths begin in the thread's project.
 */
export function openThreadFile(threadId: string, path: string, opening?: Opening): void {
  if (!path.trim()) return;
  const projectPath = findThread(threadId)?.projectPath;
  const resolved = resolveInProject(path, projectPath);
  const isDeck = /\.pptx$/i.test(path.trim());
  if (isDeck && !resolved) toast(t.deckNotReady(), { tone: "error", title: t.cannotOpenDeck(), duration: 8000 });
  else if (isDeck && resolved && surfaceControl())
    showDeckTab(threadId, resolved, opening, isOwnFile(resolved, projectPath));
  else {
    keepNewWorkbook(threadId, resolved ?? path);
    openPreviewTab(threadId, previewTab({ type: "local", path: resolved ?? path }), opening);
  }
}

/** Opens a thread together with a file. The file's editor gets the focus. */
export function openFileWithThread(threadId: string, path: string): void {
  openThreadFile(threadId, path, { userInitiated: true });
  navigateTo(threadPath(threadId));
  if (opensInEditor(path) || (/\.pptx$/i.test(path) && surfaceControl())) awaitAskedFile();
}

/** Shows another page of an HTML deck in the same tab. */
export function turnPage(threadId: string, from: string, to: string): void {
  openThreadFile(threadId, to, { userInitiated: true });
  if (!isSamePath(from, to)) closePreviewTab(threadId, previewTab({ type: "local", path: from }).id);
}

interface AttachmentPlace {
  readonly threadId: string;
  readonly messageId: string;
  /** The attachment's index in the message's `contentBlocks`. */
  readonly blockIndex: number;
  readonly title: string;
  readonly attachmentKind: Attachment["type"];
}

export function openAttachmentPreview({ threadId, ...place }: AttachmentPlace): void {
  openPreviewTab(threadId, previewTab({ type: "attachment", ...place }), { userInitiated: true });
  if (openThreadId() !== threadId) navigateTo(threadPath(threadId));
}
