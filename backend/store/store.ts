import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Database, JSValue } from "node-sqlite3-wasm";
import { makePrivateFolder, OsDocumentOwnershipGuard } from "../../pptx-runtime/host-services/index.ts";
import { MIGRATIONS } from "./migrations.ts";

/** The database. Records lie in it as JSON, beside the columns that they are looked up by. */
export class Store {
  readonly #database: Database;
  readonly #guard: OsDocumentOwnershipGuard;

  private constructor(database: Database, guard: OsDocumentOwnershipGuard) {
    this.#database = database;
    this.#guard = guard;
  }

  /** Fails while another backend has it open. */
  static async open(folder: string): Promise<Store> {
    await makePrivateFolder(folder);
    const path = join(folder, "store.db");
    const guard = new OsDocumentOwnershipGuard({ lockDirectory: join(folder, "locks") });
    await guard.acquire("store.db", { processId: process.pid, surface: "backend" }).catch((cause) => {
      throw new Error(`${path} cannot be locked; another backend may be running`, { cause });
    });
    let database: Database | undefined;
    try {
      // SQLite's own lock is a folder here, which outlives a kill.
      await rm(`${path}.lock`, { recursive: true, force: true });
      database = await openDatabase(path);
      const store = new Store(database, guard);
      store.#prepare();
      return store;
    } catch (error) {
      database?.close();
      await guard.dispose();
      throw error;
    }
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: JSValue[]): number {
    return this.#database.run(sql, values).changes;
  }

  /** The first column of each row. */
  values(sql: string, ...values: JSValue[]): unknown[] {
    return this.#database.all(sql, values).map((row) => Object.values(row)[0]);
  }

  /** The same, for a column that holds what `JSON.stringify` made of a `Record`. */
  records<Record>(sql: string, ...values: JSValue[]): Record[] {
    return this.values(sql, ...values).map((json) => JSON.parse(String(json)));
  }

  /** Puts a record among those of its kind, or in its own earlier place. */
  save(table: "agents" | "connectors" | "models" | "schedules" | "threads", record: { readonly id: string }): void {
    this.run(
      `INSERT INTO ${table} (id, record) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET record = excluded.record`,
      record.id,
      JSON.stringify(record),
    );
  }

  /** All of it or nothing. Within another transaction it is part of that one. */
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

  #prepare(): void {
    // Without shared memory, the write-ahead log needs the exclusive lock first.
    this.#database.exec(`
      PRAGMA locking_mode = EXCLUSIVE;
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      PRAGMA foreign_keys = ON;
      PRAGMA secure_delete = ON;
    `);
    const applied = Number(this.values("PRAGMA user_version")[0]);
    if (applied > MIGRATIONS.length) throw new Error("The store was written by a newer version");
    if (applied === MIGRATIONS.length) return;
    this.transaction(() => {
      for (const migration of MIGRATIONS.slice(applied)) this.#database.exec(migration);
      this.#database.exec(`PRAGMA user_version = ${MIGRATIONS.length}`);
    });
  }
}

async function openDatabase(path: string): Promise<Database> {
  const { default: sqlite } = await import("node-sqlite3-wasm");
  return new sqlite.Database(path);
}
