/**
 * All threads, including those in the trash. The backend reports each change over the socket, in order. The answer to
 * an HTTP request counts only for threads about which nothing was reported since the request.
 */
import { create } from "zustand";
import type { RouteBody, Thread, ThreadChange } from "../../../shared/conversation/index.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";

interface ThreadList {
  /** The threads as they are shown, with changes that the backend hasn't confirmed yet. */
  readonly threads: ReadonlyMap<string, Thread>;
  readonly status: "loading" | "ready" | "failed";
}

export const useThreadList = create<ThreadList>(() => ({ threads: new Map(), status: "loading" }));

const confirmed = new Map<string, Thread>();
const unconfirmed = new Set<{ readonly id: string; readonly change: ThreadChange }>();
const heardAt = new Map<string, number>();
let clock = 0;

/** Sends one change at a time. Two at once could overtake each other, and the earlier one would win. */
const changing = new AsyncMutex();

function publish(): void {
  const threads = new Map(confirmed);
  for (const { id, change } of unconfirmed) {
    const thread = threads.get(id);
    if (thread) threads.set(id, { ...thread, ...change });
  }
  useThreadList.setState({ threads });
}

function record(id: string, thread: Thread | undefined, asOf: number): void {
  if ((heardAt.get(id) ?? 0) > asOf) return;
  heardAt.set(id, asOf);
  if (thread) confirmed.set(id, thread);
  else confirmed.delete(id);
}

/** Takes over a thread's reported state. It is undefined if the thread was deleted for good. */
export function updateThread(id: string, thread: Thread | undefined): void {
  record(id, thread, ++clock);
  publish();
}

/** Takes over the thread with which the backend answers a request. */
export async function keepAnswer(request: Promise<Thread>): Promise<Thread> {
  const askedAt = ++clock;
  const thread = await request;
  record(thread.id, thread, askedAt);
  publish();
  return thread;
}

export async function loadThreads(): Promise<void> {
  const askedAt = ++clock;
  try {
    const lists = await Promise.all([
      callBackend("listThreads"),
      callBackend("listThreads", { query: { deleted: "true" } }),
    ]);
    const listed = new Map(lists.flatMap(({ threads }) => threads).map((thread) => [thread.id, thread]));
    for (const id of new Set([...confirmed.keys(), ...listed.keys()])) record(id, listed.get(id), askedAt);
    publish();
    useThreadList.setState({ status: "ready" });
  } catch {
    useThreadList.setState(({ status }) => ({ status: status === "ready" ? status : "failed" }));
  }
}

export function createThread(change: RouteBody<"createThread"> = {}): Promise<Thread> {
  return keepAnswer(callBackend("createThread", { body: change }));
}

/** Changes a thread at once, and takes the change back if the backend refuses it. */
export async function changeThread(id: string, change: ThreadChange): Promise<Thread> {
  const wish = { id, change };
  unconfirmed.add(wish);
  publish();
  try {
    return await changing.run(() => keepAnswer(callBackend("changeThread", { params: { id }, body: change })));
  } finally {
    unconfirmed.delete(wish);
    publish();
  }
}

export function findThread(id: string | undefined): Thread | undefined {
  return useThreadList.getState().threads.get(id ?? "");
}

export function useThread(id: string | undefined): Thread | undefined {
  return useThreadList(({ threads }) => threads.get(id ?? ""));
}

export function useThreadsLoaded(): boolean {
  return useThreadList(({ status }) => status === "ready");
}
