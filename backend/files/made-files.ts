/** Which files of a project an agent has made in this thread. Those it changes unasked. */
import { sha256 } from "../../pptx-runtime/host-services/index.ts";
import type { Thread } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { pathFrom } from "./paths.ts";

type Content = string | Uint8Array;

export function noteMade({ store }: Backend, { id, projectPath }: Thread, path: string): void {
  store.run("INSERT OR IGNORE INTO made_files (thread_id, path) VALUES (?, ?)", id, pathFrom(projectPath, path));
}

export function isMade({ store }: Backend, { id, projectPath }: Thread, path: string): boolean {
  const place = pathFrom(projectPath, path);
  return store.values("SELECT 1 FROM made_files WHERE thread_id = ? AND path = ?", id, place).length > 0;
}

/** The agents have read or written a file of theirs, and know that this stands there. */
export function noteKnown({ store }: Backend, { id, projectPath }: Thread, path: string, content: Content): void {
  const place = pathFrom(projectPath, path);
  const known = sha256(content);
  store.run("UPDATE made_files SET known_sha256 = ? WHERE thread_id = ? AND path = ?", known, id, place);
}

/** Not of a file of theirs that somebody else has changed since, the person most likely. */
export function isKnown({ store }: Backend, { id, projectPath }: Thread, path: string, content: Content): boolean {
  const place = pathFrom(projectPath, path);
  const [known] = store.values("SELECT known_sha256 FROM made_files WHERE thread_id = ? AND path = ?", id, place);
  return !known || known === sha256(content);
}

/** In a folder of the person's own: what no agent has made here, and what is no copy of an attachment either. */
export function isOriginal(backend: Backend, thread: Thread, path: string): boolean {
  const place = pathFrom(thread.projectPath, path);
  const copies = backend.store.values("SELECT 1 FROM inputs WHERE thread_id = ? AND path = ?", thread.id, place);
  return thread.isOwnFolder === true && copies.length === 0 && !isMade(backend, thread, path);
}
