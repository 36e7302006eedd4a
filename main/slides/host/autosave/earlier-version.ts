/**
 * Keeps the content that a deck's file had before autosave overwrote it. The person hasn't requested that save. So if
 * the deck is then saved under a new name, the old file is restored, and the File menu offers the old version even
 * after the deck was closed.
 */
import { createReadStream, constants as fsConstants } from "node:fs";
import { copyFile, readdir, rename, rm, stat, utimes } from "node:fs/promises";
import { join, parse } from "node:path";
import {
  captureDiskStamp,
  type DiskStamp,
  FileReplaceGuard,
  MAIN_PROCESS_SURFACE,
  makePrivateFolder,
  removeQuietly,
  sha256,
  unlessMissing,
} from "../../../../machine/index.ts";
import { explain } from "../dialogs/error-box.ts";
import { DECK_FILTERS } from "../files/deck-files.ts";
import type { InternalHandlers } from "../messages/internal-handlers.ts";
import type { Editor } from "../state/editor.ts";
import type { SlidesHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";

export interface EarlierVersion {
  readonly path: string;
  readonly modifiedAt: Date;
  /** The file's stamp after the last autosave. If it differs, someone has saved the file deliberately. */
  readonly left: DiskStamp;
}

const FOLDER = "pptx-before-autosave";
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * Saves automatically, by calling `save`. The previous content is kept first. If there is no room for that, this
 * throws.
 */
export async function saveKeepingEarlier(
  host: SlidesHost,
  documentId: string,
  save: () => Promise<unknown>,
): Promise<void> {
  const path = host.workspace.documentPath(documentId);
  // The changes of a protected deck are saved to another file.
  if (path === undefined || host.savePolicy.isProtectedSource(path)) return void (await save());
  const known = host.earlierVersions.get(documentId);
  const isOurs = known?.path === path && isSameContent(known.left, await captureDiskStamp(path));
  const modifiedAt = isOurs ? known.modifiedAt : await keep(host, path);
  await save();
  host.earlierVersions.set(documentId, { path, modifiedAt, left: await captureDiskStamp(path) });
}

/** Restores the old file after the document was saved to another one. Returns whether the file has its old content. */
export async function putEarlierBack(host: SlidesHost, editor: Editor, documentId: string): Promise<boolean> {
  const earlier = host.earlierVersions.get(documentId);
  host.earlierVersions.delete(documentId);
  if (!earlier) return false;
  try {
    return await replaceByEarlier(host, editor, earlier);
  } catch (error) {
    logHost(`the version before autosave could not be put back: ${error}`, "WARN");
    return false;
  }
}

export const earlierVersionHandlers = {
  async saveEarlierVersion({ host, editor }) {
    const { path, untitled } = editor.file;
    const kept = keptAt(host, path);
    if (untitled || !(await unlessMissing(stat(kept)))) return "none";
    const { dir, name, ext } = parse(path);
    const defaultPath = join(dir, `${name}（自动保存前）${ext}`);
    const options = { title: "另存自动保存前的版本", filters: DECK_FILTERS, defaultPath };
    const chosen = await host.dialogs.showSaveDialog(options, editor.window);
    if (chosen === undefined) return "cancelled";
    await replaceFile(host, editor, chosen, kept).catch((error) => {
      throw new Error(explain(error), { cause: error });
    });
    await host.recentFiles.add(chosen);
    return "saved";
  },
} satisfies InternalHandlers;

export async function removeOldVersions(userData: string): Promise<void> {
  const folder = join(userData, FOLDER);
  const names = await readdir(folder).catch(() => []);
  const removals = names.map(async (name) => {
    const path = join(folder, name);
    // Deletes old copies. A copy's file was created at the same time as the copy.
    if ((await stat(path)).ctimeMs < Date.now() - KEPT_MS) await rm(path);
  });
  await Promise.allSettled(removals);
}

function keptAt({ options }: SlidesHost, path: string): string {
  return join(options.app.paths.userData, FOLDER, `${sha256(path)}.pptx`);
}

/** Keeps a copy of a file. Returns the time at which the file was last changed. */
async function keep(host: SlidesHost, path: string): Promise<Date> {
  const kept = keptAt(host, path);
  const unfinished = `${kept}.${process.pid}.tmp`;
  await makePrivateFolder(join(kept, ".."));
  const { mtime } = await stat(path);
  try {
    await copyFile(path, unfinished, fsConstants.COPYFILE_FICLONE);
    await rename(unfinished, kept);
  } catch (error) {
    await removeQuietly(unfinished);
    throw error;
  }
  return mtime;
}

async function replaceByEarlier(host: SlidesHost, editor: Editor, earlier: EarlierVersion): Promise<boolean> {
  const { path, modifiedAt, left } = earlier;
  const isOurs = await replaceFile(host, editor, path, keptAt(host, path), left);
  // The old time is restored as well, so that the file is sorted among others of that time.
  if (isOurs) await utimes(path, modifiedAt, modifiedAt);
  return isOurs;
}

/**
 * Replaces a file. With `left`, this is refused if the file has changed since then. A file that another program has
 * open is refused, too.
 */
async function replaceFile(
  { source, ownership }: SlidesHost,
  { actor: { actorId } }: Editor,
  path: string,
  from: string,
  left?: DiskStamp,
): Promise<boolean> {
  const { identity, expectedStamp } = await source.identifySaveTarget(path);
  const owner = { processId: process.pid, surface: MAIN_PROCESS_SURFACE, actorId };
  const lease = await ownership.acquire(identity.key, owner);
  try {
    if (left && !(expectedStamp && isSameContent(left, expectedStamp))) return false;
    const guard = new FileReplaceGuard();
    const target = { targetPath: identity.canonicalPath, ...(expectedStamp && { expectedStamp }) };
    await guard.commit(await guard.prepareStream({ ...target, createStream: () => createReadStream(from) }));
    return true;
  } finally {
    await ownership.release(lease);
  }
}

/**
 * Whether two stamps belong to the same content. Their other fields also change when the file is backed up or copied.
 */
function isSameContent(one: DiskStamp, other: DiskStamp): boolean {
  return one.size === other.size && one.mtimeNs === other.mtimeNs;
}
