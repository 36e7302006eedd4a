import { randomUUID } from "node:crypto";
import { constants, copyFile, link, mkdir, open, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { syncDirectory, withOpenFile } from "../../../../machine/index.ts";
import { ended, errorCode } from "../../../../shared/index.ts";
import { showError } from "../dialogs/error-box.ts";
import { DECK_FILTERS, isDeckName } from "../files/deck-files.ts";
import type { SlidesHost } from "../state/host.ts";
import { frontWindow } from "../state/lookups.ts";

export const EXPORT_TEXTS = { title: "导出 Recovery 副本", message: "检测到未保存的演示文稿恢复内容。" };

/** Exports a copy and returns its path. Undefined if the person has cancelled or was told of a failure. */
export async function exportRecoveryCopy(host: SlidesHost, name: string, read: () => Promise<Uint8Array>) {
  const options = { title: EXPORT_TEXTS.title, defaultPath: `Recovered-${name}.pptx`, filters: DECK_FILTERS };
  const chosen = await host.dialogs.showSaveDialog(options, frontWindow(host));
  if (!chosen) return undefined;
  const outputPath = isDeckName(chosen) ? chosen : `${chosen}.pptx`;
  try {
    const bytes = await read();
    await writeDurableRecoveryCopy(outputPath, bytes);
    return { outputPath, bytes };
  } catch (error) {
    await showError(host, "无法导出 Recovery 副本", error, frontWindow(host));
    return undefined;
  }
}

/** Writes a recovery copy. It never replaces a file, so the original is safe even if the person chooses it. */
async function writeDurableRecoveryCopy(path: string, bytes: Uint8Array): Promise<void> {
  const folder = dirname(path);
  const tempPath = join(folder, `.${randomUUID()}.recovery-export.tmp`);
  await mkdir(folder, { recursive: true });
  try {
    await withOpenFile(open(tempPath, "wx", 0o600), async (file) => {
      await file.writeFile(bytes);
      await file.sync();
    });
    await link(tempPath, path).catch(async (error) => {
      if (errorCode(error) === "EEXIST") throw error;
      // Memory sticks and many network drives don't support hard links, so the file is copied there.
      await copyFile(tempPath, path, constants.COPYFILE_EXCL);
      await withOpenFile(open(path, "r+"), (file) => file.sync());
    });
    await syncDirectory(folder);
  } finally {
    await ended(rm(tempPath));
  }
}
