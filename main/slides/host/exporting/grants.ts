/** Permits exports to the paths that the person has just chosen. Each choice permits one export within five minutes. */
import { resolve } from "node:path";
import { besideDeck } from "../files/deck-files.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";
import type { PlatformMethods } from "../platform/methods.ts";
import type { Editor } from "../state/editor.ts";

type Kind = keyof Editor["exportGrants"];

const GRANT_MS = 5 * 60_000;
const REFUSALS: Record<Kind, string> = {
  folder: "The image export directory was not granted by the native picker",
  pdf: "The PDF export path was not granted by the native picker",
};

export const exportPickerMethods = {
  async pickExportDir({ host, editor }) {
    const options = { title: "选择图片导出目录", choose: "folder", defaultPath: besideDeck(editor) } as const;
    const [folder] = await host.dialogs.showOpenDialog(options, editor.window);
    return grant(editor, "folder", folder);
  },

  async pickExportPdfPath({ host, editor }, name) {
    const defaultPath = besideDeck(editor, name || "presentation.pdf");
    const options = { title: "导出 PDF", defaultPath, filters: [{ name: "PDF", extensions: ["pdf"] }] };
    return grant(editor, "pdf", await host.dialogs.showSaveDialog(options, editor.window));
  },
} satisfies PlatformMethods;

/** Uses up a permission. Returns the absolute path. */
export function spendExportGrant({ exportGrants }: Editor, kind: Kind, asked: string): string {
  const path = resolve(asked);
  const grantedUntil = exportGrants[kind].get(path) ?? 0;
  exportGrants[kind].delete(path);
  if (grantedUntil <= Date.now()) throw new Error(REFUSALS[kind]);
  return path;
}

function grant({ exportGrants }: Editor, kind: Kind, path: string | undefined): string | null {
  if (path !== undefined) exportGrants[kind].set(resolve(path), Date.now() + GRANT_MS);
  return path ?? null;
}

/** Opens exported files with the system's programs. A page can only open the files that it has exported itself. */
export const exportedFileHandlers = {
  async openExported({ host, editor }, { path, how }) {
    if (!editor.exportedFiles.has(path)) throw new Error("The file was not exported by this editor");
    const { system } = host.options.app;
    return (await (how === "file" ? system.openPath(path) : system.showItemInFolder(path))).ok;
  },
} satisfies InternalHandlers;
