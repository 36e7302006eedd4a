/** Deletes conversations that have been in the trash for a long time, if the person has chosen this. */
import { CLEANUPS_PER_PAGE, type CleanupRecord } from "../../shared/conversation/index.ts";
import { type Backend, logFailure } from "../base/index.ts";
import { readPreference, writePreference } from "../store/index.ts";
import { allThreads, purgeThread } from "../threads/index.ts";

const RETENTION_DAYS = 30;
const DAY_MS = 86_400_000;
const LOOK_MS = 3_600_000;

export function autoCleanup({ store }: Backend) {
  return { autoCleanupEnabled: readPreference(store, "cleansTrash") ?? false, retentionDays: RETENTION_DAYS };
}

export function setAutoCleanup(backend: Backend, enabled: boolean): void {
  writePreference(backend.store, "cleansTrash", enabled);
  cleanUp(backend);
}

/** Starts the regular clean-up. Returns a function that ends it. */
export function keepCleaning(backend: Backend): () => void {
  const look = () => {
    try {
      cleanUp(backend);
    } catch (error) {
      logFailure("emptying the trash", error);
    }
  };
  look();
  const timer = setInterval(look, LOOK_MS);
  return () => clearInterval(timer);
}

function cleanUp(backend: Backend): void {
  if (!autoCleanup(backend).autoCleanupEnabled) return;
  const now = Date.now();
  for (const { id, title, deletedAt } of allThreads(backend)) {
    if (deletedAt === undefined || now - deletedAt < RETENTION_DAYS * DAY_MS) continue;
    backend.store.transaction(() => {
      backend.store.run(
        "INSERT INTO cleanups (title, deleted_at, cleaned_at) VALUES (?, ?, ?)",
        title || "新会话",
        deletedAt,
        now,
      );
      purgeThread(backend, id);
    });
  }
}

export function cleanupRecords({ store }: Backend, search: string, page: number) {
  const found = "FROM cleanups WHERE instr(lower(title), lower(?)) > 0";
  const records = store.records<CleanupRecord>(
    `SELECT json_object('id', CAST(id AS TEXT), 'title', title, 'deletedAt', deleted_at, 'cleanedAt', cleaned_at)
     ${found} ORDER BY id DESC LIMIT ? OFFSET ?`,
    search.trim(),
    CLEANUPS_PER_PAGE,
    (page - 1) * CLEANUPS_PER_PAGE,
  );
  return { records, total: Number(store.values(`SELECT count(*) ${found}`, search.trim())[0]) };
}
