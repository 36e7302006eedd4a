import { existsSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Database, JSValue } from "node-sqlite3-wasm";
import { makePrivateFolder, OsDocumentOwnershipGuard } from "../../machine/index.ts";
import { deferred, orElse } from "../../shared/index.ts";
import { MIGRATIONS } from "./migrations.ts";
import { copyReadable, isDamaged, leaveNotice, renameDamagedDatabase } from "./salvage.ts";

/** The database. Records are stored as JSON, together with columns for searching. */
export class Store {
  readonly #database: Database;
  readonly #guard: OsDocumentOwnershipGuard;

  readonly #path: string;
  readonly #damage = deferred();
  /** Resolves when a query finds a damaged part. The database is repaired when it is opened again. */
  readonly damaged = this.#damage.promise;

  private constructor(database: Database, guard: OsDocumentOwnershipGuard, path: string) {
    this.#database = database;
    this.#guard = guard;
    this.#path = path;
  }

  /** Opens the database. Throws while another backend has it open. */
  static async open(folder: string): Promise<Store> {
    await makePrivateFolder(folder);
    const path = join(folder, "store.db");
    const guard = new OsDocumentOwnershipGuard({ lockDirectory: join(folder, "locks") });
    await guard.acquire("store.db", { processId: process.pid, surface: "backend" }).catch((cause) => {
      throw new Error(`${path} cannot be locked; another backend may be running`, { cause });
    });
    try {
      // SQLite's lock is a folder here, which remains if the process was killed.
      await rm(`${path}.lock`, { recursive: true, force: true });
      const database = existsSync(damageMark(path)) ? await replaceDamaged(path) : await openSound(path);
      return new Store(database, guard, path);
    } catch (error) {
      await guard.dispose();
      throw error;
    }
  }

  /** Runs a statement, and returns the number of changed rows. */
  run(sql: string, ...values: JSValue[]): number {
    return this.#noticing(() => this.#database.run(sql, values).changes);
  }

  /** The first column of all rows. */
  values(sql: string, ...values: JSValue[]): unknown[] {
    return this.#noticing(() => this.#database.all(sql, values).map((row) => Object.values(row)[0]));
  }

  /** Like `all`, for a column with records as JSON. */
  records<Record>(sql: string, ...values: JSValue[]): Record[] {
    return this.values(sql, ...values).map((json) => JSON.parse(String(json)));
  }

  /** Saves a record. An existing one keeps its position. */
  save(table: "agents" | "connectors" | "models" | "schedules" | "threads", record: { readonly id: string }): void {
    this.run(
      `INSERT INTO ${table} (id, record) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET record = excluded.record`,
      record.id,
      JSON.stringify(record),
    );
  }

  /** Runs work in a transaction, completely or not at all. Within another transaction, it becomes a part of that one. */
  transaction<T>(work: () => T): T {
    if (this.#database.inTransaction) return work();
    this.#database.exec("BEGIN");
    try {
      const result = work();
      this.#database.exec("COMMIT");
      return result;
    } finally {
      if (this.#database.inTransaction) this.#database.exec("ROLLBACK");
    }
  }

  async close(): Promise<void> {
    this.#database.close();
    await this.#guard.dispose();
  }

  /** Runs a query, and reports damaged parts. Some are only found by later queries. */
  #noticing<T>(work: () => T): T {
    try {
      return work();
    } catch (error) {
      if (isDamaged(error)) {
        writeFileSync(damageMark(this.#path), "");
        this.#damage.resolve();
      }
      throw error;
    }
  }
}

function damageMark(path: string): string {
  return `${path}-damaged`;
}

async function openSound(path: string): Promise<Database> {
  try {
    return prepared(await openDatabase(path));
  } catch (error) {
    if (!isDamaged(error)) throw error;
    return replaceDamaged(path);
  }
}

async function replaceDamaged(path: string): Promise<Database> {
  const aside = await renameDamagedDatabase(path);
  const damaged = await openDatabase(aside).catch(() => undefined);
  try {
    const version = orElse(() => {
      // The database needs these settings for its write-ahead log, as below. Otherwise a file without its end would be
      // refused.
      damaged?.exec("PRAGMA locking_mode = EXCLUSIVE; PRAGMA writable_schema = ON");
      return damaged && versionOf(damaged);
    }, undefined);
    const database = await openDatabase(path);
    if (damaged && version) {
      // The salvaged database has its old version, and is migrated again.
      prepared(database, version);
      copyReadable(damaged, database);
    }
    prepared(database);
    const [count] = database.all("SELECT count(*) AS threads FROM threads");
    await leaveNotice(dirname(path), { putAside: aside, threads: Number(count?.threads) });
    await rm(damageMark(path), { force: true });
    return database;
  } finally {
    damaged?.close();
  }
}

function prepared(database: Database, version = MIGRATIONS.length): Database {
  try {
    // Without shared memory, the write-ahead log needs an exclusive lock first.
    database.exec(`
      PRAGMA locking_mode = EXCLUSIVE;
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      PRAGMA foreign_keys = ON;
      PRAGMA secure_delete = ON;
    `);
    const applied = versionOf(database);
    if (applied > MIGRATIONS.length) throw new Error("The store was written by a newer version");
    if (applied >= version) return database;
    database.exec("BEGIN");
    for (const migration of MIGRATIONS.slice(applied, version)) database.exec(migration);
    database.exec(`PRAGMA user_version = ${version}; COMMIT`);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

function versionOf(database: Database): number {
  return Number(Object.values(database.all("PRAGMA user_version")[0] ?? {})[0]);
}

async function openDatabase(path: string): Promise<Database> {
  const { default: sqlite } = await import("node-sqlite3-wasm");
  return new sqlite.Database(path);
}
