/** Stores threads. All pages are notified of changes. */
import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { PRIVATE_FOLDER_MODE } from "../../machine/index.ts";
import type { Thread, ThreadChange } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { newThread, type StoredThread } from "../store/index.ts";

export function createThread(backend: Backend, change: ThreadChange, workspacePath?: string): Thread {
  const id = randomUUID();
  if (!workspacePath)
    for (const folder of ["input", "output"])
      mkdirSync(join(projectPath(backend, id), folder), { recursive: true, mode: PRIVATE_FOLDER_MODE });
  return saveThread(backend, {
    ...newThread(id, Date.now()),
    ...byThePerson(change),
    ...(workspacePath && { workspacePath }),
  });
}

/** Finds a thread, even in the trash. */
export function findThread(backend: Backend, id: string): Thread | undefined {
  return selectThreads(backend, "WHERE id = ?", id)[0];
}

export function threadById(backend: Backend, id: string): Thread {
  return findThread(backend, id) ?? refuse("THREAD_NOT_FOUND");
}

export function allThreads(backend: Backend): Thread[] {
  return selectThreads(backend, "ORDER BY record ->> 'lastActiveAt' DESC, rowid DESC");
}

/** Changes a thread. Fields that are `undefined` are removed. */
export function changeThread(backend: Backend, id: string, change: Partial<StoredThread>): Thread {
  const [stored = refuse("THREAD_NOT_FOUND")] = storedThreads(backend, "WHERE id = ?", id);
  return saveThread(backend, compact({ ...stored, ...change }));
}

/**
 * Adjusts a change by the person. A title that they have chosen is never replaced automatically, and a model is changed
 * together with its account.
 */
export function byThePerson(change: ThreadChange): Partial<StoredThread> {
  return {
    ...change,
    ...(change.title && { titleSource: "user" }),
    ...(change.preferredModel !== undefined && {
      preferredModel: change.preferredModel || undefined,
      preferredModelAccountRef: change.preferredModelAccountRef || undefined,
    }),
  };
}

export function purgeThread({ store, pages }: Backend, threadId: string): void {
  store.run("DELETE FROM threads WHERE id = ?", threadId);
  pages.emit("thread_purged", { threadId });
}

function saveThread(backend: Backend, stored: StoredThread): Thread {
  backend.store.save("threads", stored);
  const thread = withProject(backend, stored);
  backend.pages.emit("thread_updated", { thread });
  return thread;
}

function selectThreads(backend: Backend, clause: string, ...values: string[]): Thread[] {
  return storedThreads(backend, clause, ...values).map((stored) => withProject(backend, stored));
}

function storedThreads({ store }: Backend, clause: string, ...values: string[]): StoredThread[] {
  return store.records(`SELECT record FROM threads ${clause}`, ...values);
}

function withProject(backend: Backend, { workspacePath, ...stored }: StoredThread): Thread {
  return workspacePath
    ? { ...stored, projectPath: workspacePath, isOwnFolder: true }
    : { ...stored, projectPath: projectPath(backend, stored.id) };
}

/** Whether any thread, including those in the trash, uses this folder of the person's own. */
export function isWorkedIn(backend: Backend, folder: string): boolean {
  return storedThreads(backend, "WHERE record ->> 'workspacePath' = ? LIMIT 1", folder).length > 0;
}

export function projectsFolder({ settings }: Backend): string {
  return join(settings.dataRoot, "projects");
}

function projectPath(backend: Backend, id: string): string {
  return join(projectsFolder(backend), id);
}
