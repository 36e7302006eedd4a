/** A new element has a temporary id of the page until the main process has created it. */
import { deferred } from "../../../shared/index.ts";

const realIds = new Map<string, Promise<string | undefined>>();
const successors = new Map<string, string>();

interface ProjectedId {
  readonly id: string;
  /**
   * Names the real id. This has to come before the element is drawn under it, so that it stays selected and its text
   * open.
   */
  rename(realId: string): void;
  /**
   * Tells those who wait for the real id. It is called once the element is complete, or with nothing if it couldn't be
   * made.
   */
  bind(realId: string | undefined): void;
}

export function newProjectedId(): ProjectedId {
  const id = `projected:${realIds.size}`;
  const named = deferred<string | undefined>();
  realIds.set(id, named.promise);
  return { id, rename: (realId) => void successors.set(id, realId), bind: named.resolve };
}

export function successorOf(sourceId: string): string | undefined {
  return successors.get(sourceId);
}

/** The id by which the main process knows an element. Waits for an insert that is on its way. */
export async function knownId(sourceId: string): Promise<string | undefined> {
  return realIds.get(sourceId) ?? sourceId;
}
