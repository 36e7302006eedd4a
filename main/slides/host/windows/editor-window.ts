/** An editor in a top-level window of its own. */
import type { DesktopWindow, Rectangle } from "@quorvel/desktop";
import { ended } from "../../../../shared/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { closeEditorAccess } from "../documents/close.ts";
import { findEditorOf, showOpenEditor } from "../documents/opened-again.ts";
import { admitEditor, type EditorStart, loadEditor, prepareView } from "../editors/admission.ts";
import { reattach } from "../editors/reattach.ts";
import { containAccess, destroyEditor } from "../editors/release.ts";
import { besideDeck, canonicalDeckPath, editorFileAt, pickDeck, writeUntitledDraft } from "../files/deck-files.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";
import type { Editor } from "../state/editor.ts";
import { assertActive, type SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";
import { isLive } from "../state/lookups.ts";
import { containRendererCrash, handOverReload, type WindowRecovery } from "./crash-recovery.ts";

const WINDOW = { title: "Lumaro Slides", minimumSize: { width: 800, height: 600 }, backgroundColor: "#E9EDF3" };
const DEFAULT_BOUNDS = { width: 1280, height: 860 };

/**
 * Opens a file in a new window, or shows the window that has it open already. Resolves when the window's page has
 * loaded. The page then opens the deck itself, and shows it or an error.
 */
export async function openWindow(host: SlidesHost, filePath: string, bounds?: Rectangle): Promise<DesktopWindow> {
  assertActive(host);
  const path = await canonicalDeckPath(filePath);
  const shown = findEditorOf(host, path);
  if (!shown) return openFile(host, path, bounds);
  showOpenEditor(shown);
  return shown.window;
}

async function openFile(host: SlidesHost, path: string, bounds?: Rectangle): Promise<DesktopWindow> {
  const file = editorFileAt(path);
  const editor = await createEditorWindow(host, { file }, bounds);
  try {
    await loadEditor(host, editor);
    host.lastFocused = editor;
    logHost("writable window opened");
    return editor.window;
  } catch (error) {
    await ended(closeEditorAccess(host, editor, "window-create-failed"));
    destroyEditor(host, editor);
    throw error;
  }
}

export async function pickAndOpen(host: SlidesHost): Promise<"opened" | "cancelled"> {
  assertActive(host);
  const path = await pickDeck(host);
  if (path === undefined) return "cancelled";
  await openWindow(host, path);
  return "opened";
}

export const editorWindowHandlers = {
  async openInstead({ host, editor }, { what }) {
    if (editor.hosted || !editor.openError) throw new Error("Only a window without a document gives way to another");
    try {
      const path =
        what === "blank" ? await writeUntitledDraft(host) : await pickDeck(host, editor.window, besideDeck(editor));
      if (path === undefined) return;
      await openWindow(host, path, editor.window.normalBounds);
      await closeWindow(host, editor);
    } catch (error) {
      await showError(host, "无法打开演示文稿", error, editor.window);
    }
  },
} satisfies InternalHandlers;

async function reopen(host: SlidesHost, old: Editor, bounds?: Rectangle): Promise<unknown> {
  const access = old.containedAccess;
  // If the page couldn't open its file, there is no access, and the new page opens the file again.
  return access === undefined ? openFile(host, old.file.path, bounds) : openReattached(host, old, access, bounds);
}

async function openReattached(host: SlidesHost, crashed: Editor, access: string, bounds?: Rectangle): Promise<void> {
  const { file, actor } = crashed;
  const editor = await createEditorWindow(host, { file, resumingAs: actor }, bounds);
  // Until the new page has loaded, its failures are reported in the old window.
  editor.crashHandling = true;
  try {
    await reattach(host, editor, access, actor.actorId);
    await loadEditor(host, editor);
    editor.crashHandling = false;
    host.lastFocused = editor;
  } catch (error) {
    await ended(containAccess(host, editor));
    destroyEditor(host, editor);
    throw error;
  }
}

async function createEditorWindow(
  host: SlidesHost,
  start: EditorStart,
  bounds: Partial<Rectangle> = DEFAULT_BOUNDS,
): Promise<Editor> {
  const { app, showWindow: show = true } = host.options;
  const view = await prepareView(host, start, { ownWindow: true });
  const window = await app.createWindow({ ...WINDOW, ...view.pageOptions, bounds, show });
  const editor = admitEditor(host, view, {
    page: window.page,
    window,
    containCrash: () => containRendererCrash(recovery),
    handOverReload: () => handOverReload(recovery),
  });
  const recovery: WindowRecovery = {
    host,
    editor,
    reopen: (inPlace) => reopen(host, editor, inPlace ? window.normalBounds : undefined),
  };
  window.on("close", (request) => {
    if (!isLive(host, editor)) return;
    request.preventDefault();
    // The recovery dialog closes the window itself.
    if (!editor.crashHandling) void closeWindow(host, editor);
  });
  window.on("closed", editor.containCrash);
  return editor;
}

async function closeWindow(host: SlidesHost, editor: Editor): Promise<void> {
  if (await closeEditorAccess(host, editor, "window-closed")) destroyEditor(host, editor);
}
