/** What people have entered in their sites. It lies in this page's storage, each site's under its own id. */
import { errorMessage, MIB } from "../../../../shared/index.ts";
import type { PageStorage } from "../../../previews/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { parseSiteKvRecord, SITE_KV_MAX_BYTES, type SiteKvRecord, serializeSiteKvValue } from "./kv-records.ts";

/** Of the 5 Mi characters that the browser keeps for this page, where the page's own settings need room as well. */
export const SITES_MAX_LENGTH = 4 * MIB;

export const SITE_DELETED_EVENT = "quorvel:site-deleted";

const SITE_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const SITE_KEY = new RegExp(`${SITE_ID.source.slice(0, -1)}:`, "i");

/** While it is there, what a page of the deleted site still wants to keep is dropped. */
const deletionMark = (siteId: string) => `site-deleted:${siteId}`;
const lockName = (siteId: string) => `site-kv:${siteId}`;

const allKeys = (storage: Storage) => Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");

function keysOf(siteId: string, storage: Storage): string[] {
  return allKeys(storage).filter((key) => key.startsWith(`${siteId}:`));
}

/** An entry can always be made smaller. A site may fill half of what the others leave, so that none takes it all. */
function store(siteId: string, key: string, text: string, storage: Storage): void {
  const lengthOf = (each: string) => {
    const stored = storage.getItem(each);
    return stored === null ? 0 : each.length + stored.length;
  };
  const growth = key.length + text.length - lengthOf(key);
  const lengthOfAll = (keys: readonly string[]) => keys.reduce((sum, each) => sum + lengthOf(each), 0);
  const own = lengthOfAll(keysOf(siteId, storage));
  const others = lengthOfAll(allKeys(storage).filter((each) => SITE_KEY.test(each))) - own;
  if (growth > 0 && own + growth > (SITES_MAX_LENGTH - others) / 2) throw new Error(t.storageFull());
  storage.setItem(key, text);
}

/** For after the site itself has been deleted. */
export async function deleteSiteData(
  siteId: string,
  storage: Storage = localStorage,
  locks: LockManager | undefined = navigator.locks,
): Promise<void> {
  if (!SITE_ID.test(siteId)) throw new Error(`${siteId} is no site`);
  if (!locks) throw new Error(t.noLocks());
  await locks.request(lockName(siteId), () => {
    storage.setItem(deletionMark(siteId), "1");
    dispatchEvent(new CustomEvent(SITE_DELETED_EVENT, { detail: siteId }));
    for (const key of keysOf(siteId, storage)) storage.removeItem(key);
  });
}

function keep(siteId: string, name: string, value: unknown, storage: Storage): void {
  const key = `${siteId}:${name}`;
  const stored = storage.getItem(key);
  const revision = stored === null ? 0 : parseSiteKvRecord(stored).revision;
  const head = { revision: revision + 1, updatedAt: Date.now() };
  if (value === undefined) {
    store(siteId, key, JSON.stringify({ ...head, deleted: true } satisfies SiteKvRecord), storage);
    return;
  }
  serializeSiteKvValue(value);
  const text = JSON.stringify({ ...head, deleted: false, value } satisfies SiteKvRecord);
  // What is read back counts as a whole.
  if (new TextEncoder().encode(text).length > SITE_KV_MAX_BYTES) throw new Error(t.tooMuchData());
  store(siteId, key, text, storage);
}

/** For a site that is there: one that was deleted may have been made again under its id. */
export function siteStorage(
  siteId: string,
  storage: Storage = localStorage,
  locks: LockManager = navigator.locks,
): PageStorage {
  storage.removeItem(deletionMark(siteId));
  return {
    entries: () =>
      locks.request(lockName(siteId), () =>
        keysOf(siteId, storage).flatMap((key) => {
          try {
            const record = parseSiteKvRecord(storage.getItem(key) ?? "");
            return record.deleted ? [] : [[key.slice(siteId.length + 1), String(record.value)] as const];
          } catch {
            // The page is told when it wants to write there.
            return [];
          }
        }),
      ),
    change(key, value) {
      const change = locks.request(lockName(siteId), () => {
        if (storage.getItem(deletionMark(siteId)) === null) keep(siteId, key, value, storage);
      });
      change.catch((error) => {
        const isFull = error instanceof DOMException && error.name === "QuotaExceededError";
        toast(isFull ? t.storageFull() : errorMessage(error), { tone: "error", title: t.notKept() });
      });
    },
  };
}
