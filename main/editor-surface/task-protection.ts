/** A surface that a task works on, or that a message is being sent about, is not closed behind its back. */
import type { SurfaceHandle } from "../../shared/surfaces/index.ts";

/** All of the backend's running tasks, sent whole whenever they change. */
export interface TaskUsage {
  /** New with each start of the backend, which then counts its revisions anew. */
  readonly generation: string;
  readonly revision: number;
  readonly owners: readonly {
    readonly ownerKey: string;
    readonly threadId: string;
    readonly surface?: SurfaceHandle;
  }[];
  /** The owner that is about to start, and must not unless its surface is there. */
  readonly acquire?: string;
}

export class ResidentTaskProtection {
  #usage: TaskUsage | undefined;
  /** By thread, the surface that was registered last: a task that names none works there. */
  readonly #threadSurfaces = new Map<string, string>();
  readonly #sends = new Map<string, { readonly surfaceId: string; readonly host: string }>();

  registerThread(surfaceId: string, threadId: string): void {
    this.#threadSurfaces.set(threadId, surfaceId);
  }

  reserveSending(surfaceId: string, host: string, ownerKey: string, active: boolean): void {
    const key = `${surfaceId} ${ownerKey}`;
    if (active) this.#sends.set(key, { surfaceId, host });
    else this.#sends.delete(key);
  }

  /** One that arrives behind a later one is dropped. */
  updateTaskUsage(usage: TaskUsage): void {
    if (usage.generation !== this.#usage?.generation || usage.revision >= this.#usage.revision) this.#usage = usage;
  }

  /** A task that names no surface stands in the way of no `manualClose`: it may be the one that replaces the surface. */
  isProtected(id: string, manualClose = false): boolean {
    if ([...this.#sends.values()].some(({ surfaceId }) => surfaceId === id)) return true;
    return (this.#usage?.owners ?? []).some(({ surface, threadId }) =>
      surface ? surface.surfaceId === id : !manualClose && this.#threadSurfaces.get(threadId) === id,
    );
  }

  clearSendingForHost(host: string): void {
    for (const [key, send] of this.#sends) if (send.host === host) this.#sends.delete(key);
  }

  prune(id: string): void {
    for (const [key, send] of this.#sends) if (send.surfaceId === id) this.#sends.delete(key);
    for (const [threadId, surfaceId] of this.#threadSurfaces)
      if (surfaceId === id) this.#threadSurfaces.delete(threadId);
  }
}
