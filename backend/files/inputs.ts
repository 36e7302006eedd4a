/** Copies what the person provides into the project's `input` folder, where agents find it. */
import { constants, existsSync } from "node:fs";
import { chmod, copyFile, stat } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import type { Attachment, Thread } from "../../shared/conversation/index.ts";
import { errorCode } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { safeFileName } from "./file-name.ts";
import { makeFolder, newFileMode } from "./openness.ts";
import { liesIn, realLocation } from "./paths.ts";
import { describeUpload, uploadPath, viewPath } from "./uploads.ts";

export interface Input {
  readonly attachment: Attachment;
  /** The path of the copy, relative to the project folder. */
  readonly path: string;
}

/**
 * Copies an upload into the thread's project, once, however often it is sent. Must be called under `backend.copying`.
 */
export async function placeUpload(backend: Backend, thread: Thread, url: string): Promise<Input> {
  const attachment = await describeUpload(backend, url);
  const source = uploadPath(backend, url);
  const known = inputPath(backend, thread.id, url);
  if (known) {
    if (!existsSync(join(thread.projectPath, known))) await copyToInput(thread, source, known);
    return { attachment, path: known };
  }
  const path = await copyUnderFreeName(thread, source);
  backend.store.run("INSERT OR REPLACE INTO inputs VALUES (?, ?, ?)", thread.id, path, url);
  return { attachment, path };
}

/** The path to which an upload was copied for this thread, if it was. */
export function inputPath({ store }: Backend, threadId: string, url: string): string | undefined {
  return store.values("SELECT path FROM inputs WHERE thread_id = ? AND url = ?", threadId, url).map(String)[0];
}

/**
 * The file to send to a model for a picture: the smaller version that was uploaded with it, unless the picture has been
 * changed since.
 */
export async function shownPicture(backend: Backend, { id, projectPath }: Thread, file: string): Promise<string> {
  const path = `input/${basename(file)}`;
  const [url] = backend.store.values("SELECT url FROM inputs WHERE thread_id = ? AND path = ?", id, path).map(String);
  if (!url || file !== (await realLocation(join(projectPath, path)))) return file;
  const upload = uploadPath(backend, url);
  const view = viewPath(upload);
  if (!existsSync(view)) return file;
  const sizes = await Promise.all([file, upload].map((one) => stat(one).then(({ size }) => size)));
  return sizes[0] === sizes[1] ? view : file;
}

/** Copies a file under the first free name, and gives the copy's path relative to the project folder. */
export async function copyUnderFreeName(thread: Thread, source: string): Promise<string> {
  const { name, ext } = parse(safeFileName(basename(source)));
  for (let count = 0; ; count++) {
    const path = `input/${name}${count > 0 ? ` (${count})` : ""}${ext}`;
    if (await copyToInput(thread, source, path)) return path;
  }
}

/** Gives false when a file of that name exists already. */
export async function copyToInput({ projectPath }: Thread, source: string, path: string): Promise<boolean> {
  const folder = await realLocation(join(projectPath, "input"));
  if (!liesIn(projectPath, folder)) refuse("OUTSIDE_PROJECT");
  await makeFolder(folder);
  try {
    await copyFile(source, join(projectPath, path), constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    // Uploads are read-only, and the copy would inherit that.
    await chmod(join(projectPath, path), await newFileMode(join(projectPath, path)));
    return true;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
}
