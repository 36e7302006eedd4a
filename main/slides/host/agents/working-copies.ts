/** Opens the working copies of agents. An agent only edits a presentation that an editor shows to the person. */
import { realpath } from "node:fs/promises";
import type { OpenedCopyAccess } from "../../../../pptx-runtime/mcp/index.ts";
import { getOrCreate, withDeadline } from "../../../../shared/index.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { requireEditor, writingEditors } from "../state/lookups.ts";
import { openWindow } from "../windows/editor-window.ts";
import { describeCopy } from "./copy-access.ts";

const MOUNT_TIMEOUT_MS = 30_000;

/** Opens a copy in the window that shows the file already, or else in a new one. Simultaneous calls share one opening. */
export async function openPptxCopyForMcp(host: SlidesHost, workingPath: string): Promise<OpenedCopyAccess> {
  const path = await realpath(workingPath);
  const { copyOpenings } = host;
  return getOrCreate(copyOpenings, path, () => openInWindow(host, path).finally(() => copyOpenings.delete(path)));
}

async function openInWindow(host: SlidesHost, path: string): Promise<OpenedCopyAccess> {
  const showing = writingEditors(host).find(({ file }) => file.path === path);
  return readOpenedCopyAccess(host, showing ?? requireEditor(host, (await openWindow(host, path)).page.id), path);
}

/** Waits until the editor's page has mounted the copy. */
export async function readOpenedCopyAccess(host: SlidesHost, editor: Editor, path: string): Promise<OpenedCopyAccess> {
  if (editor.openError) throw editor.openError;
  await withDeadline(editor.mounted.promise, MOUNT_TIMEOUT_MS, () => {
    throw new Error("PPTX editor did not finish opening the output copy within 30 seconds");
  });
  const { accessToken, viewToken } = host.registry.getForHost(editor.id) ?? {};
  if (!accessToken || !viewToken || editor.file.path !== path) {
    throw new Error("The output-copy editor binding changed before it was ready");
  }
  return describeCopy(host, editor, accessToken, path);
}
