/** Lists the folders of this computer, for a page in which the person can choose one. */
import { readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { isAbsolute, join, resolve } from "node:path";
import { listDrives, openPath } from "@quorvel/desktop/opener";
import type { Folder, FolderListing } from "../../shared/conversation/index.ts";
import { errorCode, isOneOf } from "../../shared/index.ts";
import { refuse } from "../base/index.ts";

export async function listFolders(named: string | undefined): Promise<FolderListing> {
  const homePath = homedir();
  const current = await existingFolder(named ?? homePath);
  const entries = await readdir(current, { withFileTypes: true }).catch(cannotBeShown);
  const folders = await Promise.all(
    entries.map(async (entry): Promise<Folder[]> => {
      const { name } = entry;
      const path = join(current, name);
      if (name.startsWith(".")) return [];
      const isFolder = entry.isSymbolicLink()
        ? await stat(path).then(
            (status) => status.isDirectory(),
            () => false,
          )
        : entry.isDirectory();
      return isFolder ? [{ name, path }] : [];
    }),
  );
  const drives = await listDrives();
  const byName = new Intl.Collator("zh", { numeric: true });
  return {
    current,
    homePath,
    ...(drives.length > 0 && { drives }),
    entries: folders.flat().sort((one, other) => byName.compare(one.name, other.name)),
  };
}

export async function showFolder(named: string): Promise<{ ok: true }> {
  return (await openPath(await existingFolder(named))).ok ? { ok: true } : refuse("OPEN_FAILED");
}

export async function existingFolder(named: string): Promise<string> {
  if (!isAbsolute(named)) refuse("INVALID_REQUEST");
  const path = resolve(named);
  const status = await stat(path).catch(cannotBeShown);
  return status.isDirectory() ? path : refuse("WORKSPACE_MISSING");
}

function cannotBeShown(error: unknown): never {
  return refuse(isOneOf(errorCode(error), ["EACCES", "EPERM"]) ? "FOLDER_UNREADABLE" : "WORKSPACE_MISSING");
}
