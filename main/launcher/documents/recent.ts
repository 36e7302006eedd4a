/**
 * The documents that were opened last. The page is only told the paths of documents in threads, which it knows anyway.
 */
import { createHash } from "node:crypto";
import { realpath, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { fileStatus, folderLabel } from "@quorvel/desktop";
import { wayFrom } from "../../../machine/index.ts";
import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import { resolveLumaroUserDataRoot } from "../../base/index.ts";
import { recentFilesOf } from "../../editor-surface/index.ts";
import type { Launcher } from "../state.ts";
import { openDocument } from "./opening.ts";

const idOf = (path: string) => createHash("sha256").update(path).digest("base64url");

async function recentPaths({ app, slides }: Launcher): Promise<string[]> {
  const lists = await Promise.all([slides?.host.getRecentFiles() ?? [], recentFilesOf(app, "xlsx").list()]);
  return lists.flat();
}

/**
 * The thread whose project contains a file, by the file's real path. Threads that work in a folder of the person's own
 * are left out.
 */
export async function threadOfFile(path: string): Promise<string | undefined> {
  const projects = await realpath(join(resolveLumaroUserDataRoot(), "projects")).catch(() => undefined);
  return projects && wayFrom(projects, path)?.[0];
}

/** The real path of a file that lies in some thread's project. */
export async function fileOfThread(named: string): Promise<string | undefined> {
  const path = await realpath(named).catch(() => undefined);
  return path !== undefined && (await threadOfFile(path)) ? path : undefined;
}

/** Finds a recent document by the page's name for it. */
export async function findRecent(
  launcher: Launcher,
  named: DesktopPayload<"documents.openRecent">,
): Promise<string | undefined> {
  const id = "id" in named ? named.id : idOf(named.path);
  return (await recentPaths(launcher)).find((each) => idOf(each) === id);
}

export async function listRecent(launcher: Launcher): Promise<DesktopData<"documents.listRecent">> {
  const paths = await recentPaths(launcher);
  const documents = await Promise.all(
    paths.map(async (path) => {
      const modifiedAt = (await fileStatus(path))?.mtimeMs;
      if (modifiedAt === undefined) return [];
      const threadId = await threadOfFile(path);
      const place = threadId === undefined ? { folder: folderLabel(dirname(path)) } : { threadId, path };
      return [{ id: idOf(path), name: basename(path), modifiedAt, ...place }];
    }),
  );
  return documents.flat().sort((one, other) => other.modifiedAt - one.modifiedAt);
}

/** Opens a recent document. False if the file is missing or isn't a recent one. */
export async function openRecent(launcher: Launcher, named: DesktopPayload<"documents.openRecent">): Promise<boolean> {
  const path = await findRecent(launcher, named);
  // This waits even for a slow network drive, since the person has asked for the file.
  if (path === undefined || !(await stat(path).catch(() => undefined))) return false;
  await openDocument(launcher, path);
  return true;
}
