/** Which files a page may name: those in the project folder of a thread, and uploads. */
import type { Stats } from "node:fs";
import { stat } from "node:fs/promises";
import { isAbsolute, resolve } from "node:path";
import { type LocalFile, UPLOAD_PREFIX } from "../../shared/conversation/index.ts";
import { refuse } from "../server/handlers.ts";
import type { Backend } from "../state.ts";
import { findThread, projectsFolder } from "../threads/threads.ts";
import { liesIn, pathFrom, realLocation } from "./paths.ts";
import { uploadPath } from "./uploads.ts";

export interface Reached {
  /** The real one. */
  readonly path: string;
  readonly status: Stats;
}

export async function reachEntry(backend: Backend, file: LocalFile): Promise<Reached> {
  const path = file.path.startsWith(UPLOAD_PREFIX) ? uploadPath(backend, file.path) : await inProject(backend, file);
  return { path, status: await stat(path).catch(() => refuse("FILE_NOT_FOUND")) };
}

export async function reachFile(backend: Backend, file: LocalFile): Promise<Reached> {
  const reached = await reachEntry(backend, file);
  return reached.status.isFile() ? reached : refuse("FILE_NOT_FOUND");
}

async function inProject(backend: Backend, { path, projectPath = path }: LocalFile): Promise<string> {
  const [threadId = ""] = isAbsolute(projectPath) ? pathFrom(projectsFolder(backend), projectPath).split("/") : [];
  const project = findThread(backend, threadId)?.projectPath ?? refuse("OUTSIDE_PROJECT");
  const named = resolve(projectPath, path);
  // Before the disk is asked, which would tell what exists out there, or call on a network share.
  if (!liesIn(project, named)) refuse("OUTSIDE_PROJECT");
  const real = await realLocation(named).catch(() => refuse("FILE_NOT_FOUND"));
  return liesIn(project, real) ? real : refuse("OUTSIDE_PROJECT");
}
