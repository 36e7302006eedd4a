/**
 * Decides which files a page may read: uploads, and those in a thread's project or in a revision of a site. Where the
 * project is a folder of the person's own, the request must name that folder too, which only the pages of its threads
 * do.
 */
import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { isAbsolute, join, resolve } from "node:path";
import { EXAMPLE_PREFIX, type LocalFile, UPLOAD_PREFIX } from "../../shared/conversation/index.ts";
import { type Backend, privateFolder, refuse } from "../base/index.ts";
import { findThread, isWorkedIn, projectsFolder } from "../threads/index.ts";
import { liesIn, pathFrom, realLocation } from "./paths.ts";
import { isRevisionFolder } from "./site-places.ts";
import { uploadPath } from "./uploads.ts";

export interface Reached {
  /** The path with all links resolved. */
  readonly path: string;
  readonly status: Stats;
}

export async function reachEntry(backend: Backend, file: LocalFile): Promise<Reached> {
  const path = await locate(backend, file);
  return { path, status: await stat(path).catch(() => refuse("FILE_NOT_FOUND")) };
}

async function locate(backend: Backend, file: LocalFile): Promise<string> {
  if (file.path.startsWith(UPLOAD_PREFIX)) return uploadPath(backend, file.path);
  return file.path.startsWith(EXAMPLE_PREFIX) ? examplePath(backend, file.path) : inProject(backend, file);
}

/** Finds a file of an example by its address. */
function examplePath({ settings: { examplesFolder } }: Backend, address: string): string {
  const [, id, name] = /^\/examples\/([\w-]+)\/([\w-]+\.\w+)$/.exec(address) ?? [];
  return examplesFolder && id && name ? join(examplesFolder, id, name) : refuse("FILE_NOT_FOUND");
}

export async function reachFile(backend: Backend, file: LocalFile): Promise<Reached> {
  const reached = await reachEntry(backend, file);
  return reached.status.isFile() ? reached : refuse("FILE_NOT_FOUND");
}

async function inProject(backend: Backend, { path, projectPath = path }: LocalFile): Promise<string> {
  const project = projectAt(backend, projectPath) ?? refuse("OUTSIDE_PROJECT");
  const named = resolve(projectPath, path);
  const isAdmitted = (place: string) => liesIn(project, place) && !liesIn(privateFolder(backend.settings), place);
  // This check comes before any access to the disk, which would reveal what exists outside, or contact a network share.
  if (!isAdmitted(named)) refuse("OUTSIDE_PROJECT");
  const real = await realLocation(named).catch(() => refuse("FILE_NOT_FOUND"));
  return isAdmitted(real) ? real : refuse("OUTSIDE_PROJECT");
}

function projectAt(backend: Backend, path: string): string | undefined {
  if (!isAbsolute(path)) return undefined;
  if (isRevisionFolder(backend.settings, path)) return path;
  const [threadId = ""] = pathFrom(projectsFolder(backend), path).split("/");
  return findThread(backend, threadId)?.projectPath ?? (isWorkedIn(backend, path) ? path : undefined);
}
