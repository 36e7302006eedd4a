/**
 * The stored data of a page. Its frame has no storage of its own, so the page receives its entries, and reports each
 * change.
 */
import { useCallback, useState } from "react";
import { framedStorageScript } from "../../../shared/conversation/index.ts";
import { scriptUrl } from "./page-scripts.ts";

type Entries = readonly (readonly [key: string, value: string])[];

export interface PageStorage {
  /** Returns the entries with all changes so far. */
  readonly entries: () => Promise<Entries>;
  /** Stores an entry, or removes it if there is no value. The value isn't validated yet. */
  readonly change: (key: string, value: unknown) => void;
}

/** Adds a `localStorage` with these entries to a page. */
export function withEntries(page: string, entries: Entries, token = ""): string {
  const script = scriptUrl(framedStorageScript(token, entries));
  return page.replace(/<head[^>]*>/i, (head) => `${head}<script src="${script}"></script>`);
}

/**
 * Returns the function that gives a page its entries whenever it is loaded, and the one that receives its messages.
 * Without a `storage`, entries are lost when the page is loaded again. The token identifies the page, since the frame
 * may have loaded another one. `onHalfFilled` receives whether the page contains input that would be lost if it was
 * loaded again.
 */
export function usePageStorage(storage: PageStorage | undefined, onHalfFilled: (isHalfFilled: boolean) => void) {
  const [token] = useState(() => crypto.randomUUID());
  const complete = useCallback(
    async (page: string) => withEntries(page, (await storage?.entries()) ?? [], token),
    [storage, token],
  );
  const takeMessage = useCallback(
    (data: Readonly<Record<string, unknown>>) => {
      if (data.storageToken !== token) return;
      if (typeof data.key === "string") storage?.change(data.key, data.value);
      if (typeof data.isHalfFilled === "boolean") onHalfFilled(data.isHalfFilled);
    },
    [storage, token, onHalfFilled],
  );
  return { complete, takeMessage };
}
