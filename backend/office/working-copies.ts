/**
 * Remembers in which file the changes to a protected presentation are, so that further changes are added there. In a
 * folder of the person's own, all conversations use the same file.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { sha256 } from "../../machine/index.ts";
import type { Thread } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { copyUnderFreeName, pathFrom } from "../files/index.ts";
import { allThreads } from "../threads/index.ts";

interface WorkingCopy {
  /** The path of the copy, relative to the project folder. */
  readonly copy: string;
  /** The hash of the source when it was copied. */
  readonly sourceSha256: string;
}

/** The file that holds all changes to this one so far: the file itself, unless they were saved elsewhere. */
export async function withAllChanges(backend: Backend, thread: Thread, path: string): Promise<string> {
  const known = copyOf(backend, thread, path);
  // If the person has changed the file itself since, the work goes on from that.
  if (!known || known.sourceSha256 !== (await hashOf(path))) return path;
  return withAllChanges(backend, thread, join(thread.projectPath, known.copy));
}

export async function noteWorkingCopy(backend: Backend, thread: Thread, source: string, copy: string): Promise<void> {
  const { projectPath } = thread;
  const record: WorkingCopy = { copy: pathFrom(projectPath, copy), sourceSha256: await hashOf(source) };
  backend.store.run(
    "INSERT OR REPLACE INTO working_copies (thread_id, source, record) VALUES (?, ?, ?)",
    thread.id,
    pathFrom(projectPath, source),
    JSON.stringify(record),
  );
}

/** Copies a file as it is now to `input/`. */
export function copyToWorkOn(backend: Backend, thread: Thread, path: string): Promise<string> {
  return backend.copying.run(async () => {
    const copy = join(thread.projectPath, await copyUnderFreeName(thread, path));
    await noteWorkingCopy(backend, thread, path, copy);
    return copy;
  });
}

/** Copies a file to `input/` before agents change it in place. */
export async function keepOriginal(backend: Backend, thread: Thread, path: string): Promise<string> {
  const known = copyOf(backend, thread, path);
  return known ? join(thread.projectPath, known.copy) : copyToWorkOn(backend, thread, path);
}

function copyOf(backend: Backend, thread: Thread, path: string): WorkingCopy | undefined {
  const { projectPath, isOwnFolder } = thread;
  const threads = isOwnFolder ? allThreads(backend).filter((each) => each.projectPath === projectPath) : [thread];
  return backend.store
    .records<WorkingCopy>(
      `SELECT record FROM working_copies WHERE source = ? AND thread_id IN (${threads.map(() => "?").join()})
       ORDER BY position DESC`,
      pathFrom(projectPath, path),
      ...threads.map(({ id }) => id),
    )
    .find(({ copy }) => existsSync(join(projectPath, copy)));
}

async function hashOf(path: string): Promise<string> {
  return sha256(await readFile(path));
}
