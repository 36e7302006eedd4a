/** Which files of a project an agent has made in this thread. Those it changes unasked. */
import type { Thread } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { pathFrom } from "./paths.ts";

export function noteMade({ store }: Backend, { id, projectPath }: Thread, path: string): void {
  store.run("INSERT OR IGNORE INTO made_files VALUES (?, ?)", id, pathFrom(projectPath, path));
}

export function isMade({ store }: Backend, { id, projectPath }: Thread, path: string): boolean {
  const place = pathFrom(projectPath, path);
  return store.values("SELECT 1 FROM made_files WHERE thread_id = ? AND path = ?", id, place).length > 0;
}

/** In a folder of the person's own: what no agent has made here, and what is no copy of an attachment either. */
export function isOriginal(backend: Backend, thread: Thread, path: string): boolean {
  const place = pathFrom(thread.projectPath, path);
  const copies = backend.store.values("SELECT 1 FROM inputs WHERE thread_id = ? AND path = ?", thread.id, place);
  return thread.isOwnFolder === true && copies.length === 0 && !isMade(backend, thread, path);
}
