/** What the person provides is copied into the project's `input` folder, where agents find it. */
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
  /** From the project folder. */
  readonly path: string;
}

/** An upload is copied once for each thread, however often it is sent. To be called under `backend.copying`. */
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

/** Where an upload was put for this thread, if it was. */
export function inputPath({ store }: Backend, threadId: string, url: string): string | undefined {
  return store.values("SELECT path FROM inputs WHERE thread_id = ? AND url = ?", threadId, url).map(String)[0];
}

/** The file that shows a model this picture: a smaller one, if it came with that and nobody has changed it since. */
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

/** Answers the copy's path from the project folder. */
export async function copyUnderFreeName(thread: Thread, source: string): Promise<string> {
  const { name, ext } = parse(safeFileName(basename(source)));
  for (let count = 0; ; count++) {
    const path = `input/${name}${count > 0 ? ` (${count})` : ""}${ext}`;
    if (await copyToInput(thread, source, path)) return path;
  }
}

/** False when something has that name already. */
export async function copyToInput({ projectPath }: Thread, source: string, path: string): Promise<boolean> {
  const folder = await realLocation(join(projectPath, "input"));
  if (!liesIn(projectPath, folder)) refuse("OUTSIDE_PROJECT");
  await makeFolder(folder);
  try {
    await copyFile(source, join(projectPath, path), constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    // An upload is read-only, and so would the copy be.
    await chmod(join(projectPath, path), await newFileMode(join(projectPath, path)));
    return true;
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
}
