/** Finds the editors of pages, and the documents of editors. */
import { basename } from "node:path";
import type { DesktopWindow } from "@quorvel/desktop";
import type { WebContentsEntry } from "../../ipc/index.ts";
import type { Editor, EditorFile } from "./editor.ts";
import type { SlidesHost } from "./host.ts";

export function isLive({ editors }: SlidesHost, editor: Editor): boolean {
  return editors.has(editor.id);
}

export function requireEditor({ editors }: SlidesHost, pageId: number): Editor {
  const editor = editors.get(pageId);
  if (!editor) throw new Error("The editor View is no longer available");
  return editor;
}

export function requireEntry({ registry }: SlidesHost, editor: Editor): WebContentsEntry {
  const entry = registry.getForHost(editor.id);
  if (!entry) throw new Error("The editor window is no longer registered");
  return entry;
}

export function accessOf({ registry }: SlidesHost, editor: Editor): string | undefined {
  return registry.getForHost(editor.id)?.accessToken ?? editor.containedAccess;
}

/**
 * An editor's document metrics. Also undefined if its access has just closed and the registry hasn't been updated yet.
 */
export function metricsOf(host: SlidesHost, editor: Editor) {
  const accessToken = accessOf(host, editor);
  try {
    return accessToken === undefined ? undefined : host.workspace.documentMetrics(accessToken);
  } catch {
    return undefined;
  }
}

/** All editors except the audiences of slide shows. */
export function writingEditors({ editors }: SlidesHost): Editor[] {
  return [...editors.values()].filter(({ role }) => role === "editor");
}

export function editorsOfDocument(host: SlidesHost, documentId: string): Editor[] {
  return writingEditors(host).filter((editor) => metricsOf(host, editor)?.documentId === documentId);
}

/** Whether the person must choose a file before the editor's changes can be saved. */
export function needsPlace({ savePolicy }: SlidesHost, { file }: Editor): boolean {
  return file.untitled || savePolicy.lacksWorkspace(file.path);
}

export function titleOf({ path, untitled }: EditorFile): string {
  return untitled ? "未命名演示文稿" : basename(path);
}

export function nameOfDocument(host: SlidesHost, documentId: string): string {
  const [editor] = editorsOfDocument(host, documentId);
  return titleOf(editor?.file ?? { path: "", untitled: true });
}

export function focusedPptxAccessToken(host: SlidesHost): string | undefined {
  return host.lastFocused && accessOf(host, host.lastFocused);
}

/**
 * The window for a question that doesn't concern a single editor. Crashed windows are left out, since they show a
 * dialog of their own.
 */
export function frontWindow(host: SlidesHost): DesktopWindow | undefined {
  const editor = [host.lastFocused, ...writingEditors(host)].find((each) => each && !each.crashHandling);
  return editor?.window ?? [...host.shellWindows.values()].find((window) => !window.isDestroyed);
}
