/** Replaces a damaged database by a new one, with all data that can still be read. */
import { existsSync } from "node:fs";
import { rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import type { Database, JSValue } from "node-sqlite3-wasm";
import { withChipsAsNames } from "../../shared/conversation/index.ts";
import { STORE_NOTICE_FILE, type StoreNotice } from "../../shared/desktop/index.ts";
import { errorMessage, orElse } from "../../shared/index.ts";
import { newThread } from "./thread-record.ts";

export function isDamaged(error: unknown): boolean {
  return /file is not a database|disk image is malformed|malformed database schema/.test(errorMessage(error));
}

/** Renames a damaged database, and returns its new path. The log next to it has data of it, and is renamed as well. */
export async function renameDamagedDatabase(path: string): Promise<string> {
  const stamp = new Date().toISOString().slice(0, 19).replaceAll(":", "-");
  const aside = join(dirname(path), `store-damaged-${stamp}.db`);
  await rename(path, aside);
  if (existsSync(`${path}-wal`)) await rename(`${path}-wal`, `${aside}-wal`);
  await rm(`${path}-shm`, { force: true });
  return aside;
}

export async function leaveNotice(folder: string, notice: StoreNotice): Promise<void> {
  await writeFile(join(folder, STORE_NOTICE_FILE), JSON.stringify(notice), { mode: 0o600 });
}

type Row = Record<string, JSValue>;

/** Copies all readable rows. Both databases have the same tables. */
export function copyReadable(from: Database, to: Database): void {
  const tables = to.all("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'");
  to.exec("PRAGMA foreign_keys = OFF; BEGIN");
  for (const { name } of tables) for (const row of readableRows(from, String(name))) insert(to, String(name), row);
  returnLostThreads(to);
  removeOrphans(to);
  to.exec("COMMIT; PRAGMA foreign_keys = ON");
}

const ROWS_AT_ONCE = 200;

/** Returns the readable rows of a table, and skips damaged parts. */
function* readableRows(database: Database, table: string): Generator<Row> {
  const read = (after: number, count: number) => {
    const sql = `SELECT rowid AS at, * FROM ${table} WHERE rowid > ? ORDER BY rowid LIMIT ${count}`;
    return orElse(() => database.all(sql, [after]) as Row[], undefined);
  };
  let after: number | undefined = 0;
  let count = ROWS_AT_ONCE;
  while (after !== undefined) {
    const rows = read(after, count);
    if (rows?.length === 0) return;
    for (const { at, ...row } of rows ?? []) {
      after = Number(at);
      if (isWhole(row)) yield row;
    }
    if (rows) count = Math.min(ROWS_AT_ONCE, count * 2);
    else if (count > 1) count = 1;
    else after = behindDamage(after, (place) => read(place, 1) !== undefined);
  }
}

/**
 * The next position after a damaged part from which rows can be read again. It may be a few rows later, or thousands.
 */
function behindDamage(after: number, isReadable: (place: number) => boolean): number | undefined {
  let step = 1;
  while (!isReadable(after + step)) {
    step *= 2;
    if (after + step > Number.MAX_SAFE_INTEGER) return undefined;
  }
  let [damaged, readable] = [after + Math.floor(step / 2), after + step];
  while (readable - damaged > 1) {
    const middle = Math.floor((damaged + readable) / 2);
    if (isReadable(middle)) readable = middle;
    else damaged = middle;
  }
  return readable;
}

/** Tells whether a row's record is valid JSON. A single invalid one would make its whole list unreadable. */
function isWhole({ record }: Row): boolean {
  return record === undefined || orElse(() => typeof JSON.parse(String(record)) === "object", false);
}

function insert(database: Database, table: string, row: Row): void {
  const columns = Object.keys(row);
  const places = columns.map(() => "?").join();
  database.run(`INSERT OR IGNORE INTO ${table} (${columns.join()}) VALUES (${places})`, Object.values(row));
}

const MAX_TITLE_LENGTH = 30;

/** Restores lost threads from their messages, which are the important part. Their own records contain little else. */
function returnLostThreads(database: Database): void {
  const lost = database.all(`
    SELECT thread_id AS id, min(record ->> 'timestamp') AS first, max(record ->> 'timestamp') AS last,
      (SELECT record ->> 'content' FROM messages AS question
        WHERE question.thread_id = messages.thread_id AND record ->> 'type' = 'user' ORDER BY position LIMIT 1) AS question
    FROM messages WHERE thread_id NOT IN (SELECT id FROM threads) GROUP BY thread_id ORDER BY min(position)`);
  for (const { id, first, last, question } of lost) {
    const title = withChipsAsNames(String(question ?? ""))
      .replace(/\s+/g, " ")
      .trim()
      .slice(0, MAX_TITLE_LENGTH);
    const thread = { ...newThread(String(id), Number(first)), lastActiveAt: Number(last), title };
    insert(database, "threads", { id: thread.id, record: JSON.stringify(thread) });
  }
}

/**
 * Removes records whose parent is missing, such as messages of an unreadable conversation. This can leave others
 * without a parent, so it is repeated.
 */
function removeOrphans(database: Database): void {
  for (;;) {
    const orphans = database.all("PRAGMA foreign_key_check");
    if (orphans.length === 0) return;
    for (const { table, rowid } of orphans) database.run(`DELETE FROM ${table} WHERE rowid = ?`, [rowid as JSValue]);
  }
}
