/** Records which files of a project agents have made in a thread. They may change these without asking. */
import { sha256 } from "../../machine/index.ts";
import type { Thread } from "../../shared/conversation/index.ts";
import { getOrCreate } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { pathFrom } from "./paths.ts";
import { pieceEnd } from "./text-piece.ts";

/** A file's content, or the hash that was computed from it before. */
type Content = string | Uint8Array | { readonly sha256: string };

function hashOf(content: Content): string {
  return typeof content === "object" && "sha256" in content ? content.sha256 : sha256(content);
}

export function recordMadeFile({ store }: Backend, { id, projectPath }: Thread, path: string): void {
  store.run("INSERT OR IGNORE INTO made_files (thread_id, path) VALUES (?, ?)", id, pathFrom(projectPath, path));
}

export function isMade({ store }: Backend, { id, projectPath }: Thread, path: string): boolean {
  const place = pathFrom(projectPath, path);
  return store.values("SELECT 1 FROM made_files WHERE thread_id = ? AND path = ?", id, place).length > 0;
}

/** Records that agents know this content of a file that they made, because they have read or written it. */
export function recordKnownContent(
  { store }: Backend,
  { id, projectPath }: Thread,
  path: string,
  content: Content,
): void {
  const place = pathFrom(projectPath, path);
  const known = hashOf(content);
  store.run("UPDATE made_files SET known_sha256 = ? WHERE thread_id = ? AND path = ?", known, id, place);
}

/** How far agents have read into files that they haven't finished yet, by thread and path. */
const partlyRead = new WeakMap<Backend, Map<string, { readonly sha256: string; readonly end: number }>>();

/**
 * Records that agents have read a piece of a file. Its content is known once they have read it all, unchanged, from
 * beginning to end.
 */
export function recordPieceRead(
  backend: Backend,
  thread: Thread,
  path: string,
  {
    content,
    text,
    isWhole,
    offset,
    maxBytes,
  }: { content: Content; text: string; isWhole: boolean; offset: number; maxBytes: number },
): void {
  const files = getOrCreate(partlyRead, backend, () => new Map());
  const key = `${thread.id} ${path}`;
  const before = files.get(key);
  const hash = hashOf(content);
  const readTo = before?.sha256 === hash ? before.end : 0;
  const end = offset > readTo ? readTo : Math.max(readTo, pieceEnd(text, offset, maxBytes));
  if (end < text.length || !isWhole) {
    files.set(key, { sha256: hash, end });
    return;
  }
  files.delete(key);
  recordKnownContent(backend, thread, path, content);
}

/**
 * Whether agents know a file's present content. They don't when somebody else, most likely the person, has changed a
 * file of theirs since they last saw it.
 */
export function isKnown({ store }: Backend, { id, projectPath }: Thread, path: string, content: Content): boolean {
  const place = pathFrom(projectPath, path);
  const [known] = store.values("SELECT known_sha256 FROM made_files WHERE thread_id = ? AND path = ?", id, place);
  return !known || known === hashOf(content);
}

/**
 * Whether a file was the person's own before: it lies in a folder of theirs, no agent has made it in this thread, and
 * it isn't a copy of an attachment.
 */
export function isOriginal(backend: Backend, thread: Thread, path: string): boolean {
  const place = pathFrom(thread.projectPath, path);
  const copies = backend.store.values("SELECT 1 FROM inputs WHERE thread_id = ? AND path = ?", thread.id, place);
  return thread.isOwnFolder === true && copies.length === 0 && !isMade(backend, thread, path);
}
