/** Stores the data that people enter in their sites. It is in this page's storage, under the id of each site. */
import { errorMessage, MIB } from "../../../../shared/index.ts";
import type { PageStorage } from "../../../previews/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { parseSiteKvRecord, SITE_KV_MAX_BYTES, type SiteKvRecord, serializeSiteKvValue } from "./kv-records.ts";

/**
 * The limit for all sites together. The browser allows this page about 5 Mi characters, of which its own settings need
 * a part.
 */
export const SITES_MAX_LENGTH = 4 * MIB;

export const SITE_DELETED_EVENT = "quorvel:site-deleted";

const SITE_ID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const SITE_KEY = new RegExp(`${SITE_ID.source.slice(0, -1)}:`, "i");

/** While this key exists, the site counts as deleted, and pages of it that are still open can't store anything. */
const deletionMark = (siteId: string) => `site-deleted:${siteId}`;
const lockName = (siteId: string) => `site-kv:${siteId}`;

const allKeys = (storage: Storage) => Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");

function keysOf(siteId: string, storage: Storage): string[] {
  return allKeys(storage).filter((key) => key.startsWith(`${siteId}:`));
}

/**
 * Stores an entry. An entry may always become smaller. To grow, a site can use up to half of what the others leave, so
 * that none of them takes everything.
 */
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

/** Deletes a site's data after the site itself was deleted. */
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
  // The limit applies to the whole record, and not just to its value.
  if (new TextEncoder().encode(text).length > SITE_KV_MAX_BYTES) throw new Error(t.tooMuchData());
  store(siteId, key, text, storage);
}

/**
 * The storage for an existing site. It removes the mark of an earlier deletion, because the site may have been made
 * again under the same id.
 */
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
            // A damaged entry is skipped here. When the site writes to it, the person is told.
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
