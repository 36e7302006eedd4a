/** A new element is drawn and selected under an id of the page's, until the main process has named it. */
import { deferred } from "../../../shared/index.ts";

const realIds = new Map<string, Promise<string | undefined>>();

/** `bind` takes the real id, or nothing when the element never came to be. */
export function newProjectedId(): { readonly id: string; bind(realId: string | undefined): void } {
  const id = `projected:${realIds.size}`;
  const named = deferred<string | undefined>();
  realIds.set(id, named.promise);
  return { id, bind: named.resolve };
}

/** The id that the main process knows the element by. It waits for an insert that is on its way. */
export async function knownId(sourceId: string): Promise<string | undefined> {
  return realIds.get(sourceId) ?? sourceId;
}
