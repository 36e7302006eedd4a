/** Copies presentations for threads, so that the originals stay unchanged. */
import {
  type CoWritingThread,
  type DocumentCopyBinding,
  UPLOAD_MAX_BYTES,
} from "../../../shared/conversation/index.ts";
import { isSamePath, resolveInProject } from "../../../shared/index.ts";
import { drawnPage } from "../../previews/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, threadPath } from "../base/index.ts";
import { findThread } from "../threads/index.ts";
import { showDeckTab } from "./deck-tabs.ts";
import { surfaceControl } from "./surface-control.ts";
import { t } from "./texts.ts";

function baseCopiesOf(threadId: string) {
  const { coWritingCopies = [], projectPath } = findThread(threadId) ?? {};
  return coWritingCopies.flatMap((binding) => {
    const path = /^input\//i.test(binding.copyPath) && resolveInProject(binding.copyPath, projectPath);
    return path ? { binding, path } : [];
  });
}

export function baseCopyAt(threadId: string, path: string): DocumentCopyBinding | undefined {
  return baseCopiesOf(threadId).find((copy) => isSamePath(copy.path, path))?.binding;
}

export async function restoreBaseCopy(threadId: string, requestId: string): Promise<void> {
  await callBackend("restoreCopy", { body: { threadId, requestId, confirmed: true } });
}

/** Opens the thread's copy of an attached presentation. */
export function openThreadPresentationLink(threadId: string, url: string): void {
  const copies = baseCopiesOf(threadId).filter(({ binding }) => binding.source.path === url);
  if (!findThread(threadId)) toast(t.threadNotReady(), { tone: "error", title: t.cannotOpen() });
  else if (url.startsWith("blob:")) toast(t.viewAfterUpload(), { title: t.uploading(), duration: 5000 });
  else if (copies.length > 1) toast(t.openFromCard(), { tone: "error", title: t.ambiguousCopy() });
  else showDeckTab(threadId, copies[0]?.path ?? url, { userInitiated: true });
}

function enter({ threadId, copy }: CoWritingThread): void {
  if (surfaceControl()) showDeckTab(threadId, copy.path);
  navigateTo(threadPath(threadId));
}

/**
 * Uploads a presentation, and opens a new thread with a copy of it. The messages of its errors can be shown to the
 * person, like those of `copySourceArtifact`.
 */
export async function uploadPptxForCopy(file: File): Promise<void> {
  if (!/\.pptx$/i.test(file.name)) throw new Error(t.onlyPptx());
  if (file.size === 0) throw new Error(t.emptyFile());
  if (file.size > UPLOAD_MAX_BYTES) throw new Error(t.tooLarge());
  enter(await callBackend("coWriteUpload", { body: { idempotencyKey: crypto.randomUUID(), file } }));
}

export async function copySourceArtifact(sourceThreadId: string, sourcePath: string): Promise<void> {
  const body = { idempotencyKey: crypto.randomUUID(), sourceThreadId, sourcePath, sourceKind: "pptx" } as const;
  enter(await callBackend("coWriteArtifact", { body }));
}

/** Creates a presentation from HTML pages, whose slides look like them, and opens a new thread with it. */
export async function copyPagedDeck(sourceThreadId: string, name: string, pages: readonly string[]): Promise<void> {
  const projectPath = findThread(sourceThreadId)?.projectPath;
  const drawn: unknown[] = [];
  for (const path of pages) drawn.push(await drawnPage(callBackend, { path, projectPath }));
  const missing = drawn.flatMap((page, index) => (page === null ? [index + 1] : []));
  if (missing.length === drawn.length) throw new Error(t.notDrawn());
  const body = {
    idempotencyKey: crypto.randomUUID(),
    sourceThreadId,
    sourcePath: pages[0] ?? "",
    sourceKind: "html",
    pages: new File([JSON.stringify(drawn)], `${name}.json`),
  } as const;
  enter(await callBackend("coWriteArtifact", { body }));
  if (missing.length > 0) toast(t.pagesLeftBlank({ pages: missing.join(", ") }), { tone: "warning", duration: 8000 });
}
