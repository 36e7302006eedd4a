/** Exports each slide as a PNG file to a folder. */
import { lstat } from "node:fs/promises";
import { join } from "node:path";
import { unlessMissing, writeBytesAtomically } from "../../../../machine/index.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import type { PlatformMethods } from "../platform/methods.ts";
import { spendExportGrant } from "./grants.ts";
import { withRenderedPages } from "./rendered-pages.ts";

const PNG_SIGNATURE = Buffer.from("89504e470d0a1a0a", "hex");
const MAX_BASE_NAME_LENGTH = 160;

const OVERWRITE: Question<boolean> = {
  type: "warning",
  title: "覆盖导出图片",
  message: "导出目录中已有同名图片。是否覆盖？",
  choices: [["覆盖", true]],
  dismissal: ["取消", false],
  defaultsToDismissal: true,
};

export const imageExportMethods = {
  exportImages(call, request) {
    const folder = spendExportGrant(call.editor, "folder", request.dir);
    const baseName = safeBaseName(request.baseName);
    return withRenderedPages(call, "export-images", request, async (pages) => {
      const digits = pages.length >= 100 ? 3 : 2;
      const files = pages.map((read, index) => ({
        read,
        path: join(folder, `${baseName}-${String(index + 1).padStart(digits, "0")}.png`),
      }));
      const existing = await Promise.all(files.map(({ path }) => unlessMissing(lstat(path))));
      if (existing.some(Boolean) && !(await ask(call.host, OVERWRITE, call.editor.window))) return { ok: false };
      for (const [index, { read, path }] of files.entries()) {
        const bytes = await read();
        if (!PNG_SIGNATURE.equals(bytes.subarray(0, PNG_SIGNATURE.length))) {
          throw new TypeError(`page ${index + 1} is not a PNG`);
        }
        await writeBytesAtomically(path, bytes);
        call.editor.exportedFiles.add(path);
      }
      return { ok: true, paths: files.map(({ path }) => path) };
    });
  },
} satisfies PlatformMethods;

/** A file name without path separators, so that no file can be written outside the folder. */
function safeBaseName(name: string): string {
  const safe = name
    .trim()
    .replace(/[\\/:*?"<>|\p{Cc}]/gu, "-")
    .slice(0, MAX_BASE_NAME_LENGTH);
  if (/^\.{0,2}$/.test(safe)) throw new TypeError("Export baseName is invalid");
  return safe;
}
