import { closeSync, openSync, readdirSync, readFileSync, statSync, truncateSync, writeSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { STORE_NOTICE_FILE } from "../../shared/desktop/index.ts";
import { temporaryFolder } from "../testing/rig.ts";
import { Store } from "./store.ts";

const THREADS = 400;

async function filledStore() {
  const folder = temporaryFolder();
  const store = await Store.open(folder);
  for (let number = 0; number < THREADS; number++) {
    store.save("threads", { id: `t${number}`, title: "x".repeat(400) } as { id: string });
    const values = [
      `m${number}`,
      `t${number}`,
      JSON.stringify({ type: "user", content: `第 ${number} 问 ${"y".repeat(400)}`, timestamp: number }),
    ];
    store.run("INSERT INTO messages VALUES (NULL, ?, ?, 0, '', ?)", ...values);
  }
  await store.close();
  return folder;
}

const countOf = (store: Store, table: string) => Number(store.values(`SELECT count(*) FROM ${table}`)[0]);

/** Overwrites a part of the file. `from` is a position between 0 and 1. */
function damage(folder: string, from: number, bytes: number): void {
  const path = join(folder, "store.db");
  const file = openSync(path, "r+");
  writeSync(file, Buffer.alloc(bytes, 0xff), 0, bytes, Math.floor(statSync(path).size * from));
  closeSync(file);
}

test("a store that can't be read as a database is renamed, and an empty one is created", async () => {
  const folder = await filledStore();
  damage(folder, 0, 4096);
  const store = await Store.open(folder);
  expect(countOf(store, "threads")).toBe(0);
  await store.close();
  const { putAside, threads } = JSON.parse(readFileSync(join(folder, STORE_NOTICE_FILE), "utf8"));
  expect([threads, statSync(putAside).size > THREADS * 800]).toEqual([0, true]);
});

test("if the table of threads is damaged, threads are restored from their messages", async () => {
  const folder = await filledStore();
  const sound = await Store.open(folder);
  const page = Number(sound.values("SELECT rootpage FROM sqlite_schema WHERE name = 'threads'")[0]);
  await sound.close();
  damage(folder, ((page - 1) * 4096) / statSync(join(folder, "store.db")).size, 4096);
  const damaged = await Store.open(folder);
  expect(() => damaged.values("SELECT record FROM threads")).toThrow("malformed");
  await damaged.close();

  const store = await Store.open(folder);
  expect([countOf(store, "threads"), countOf(store, "messages")]).toEqual([THREADS, THREADS]);
  const [thread] = store.records("SELECT record FROM threads WHERE id = 't7'");
  expect(thread).toMatchObject({ title: expect.stringMatching(/^第 7 问 y+$/), createdAt: 7, lastActiveAt: 7 });
  await store.close();
});

test("a store whose end is missing is restored up to there", async () => {
  const folder = await filledStore();
  const path = join(folder, "store.db");
  truncateSync(path, Math.floor((statSync(path).size * 0.9) / 4096) * 4096);
  const store = await Store.open(folder);
  expect(countOf(store, "threads") + countOf(store, "messages")).toBeGreaterThan(THREADS);
  expect(store.values("PRAGMA integrity_check")).toEqual(["ok"]);
  await store.close();
});

const readAll = (store: Store) => ["threads", "messages"].map((table) => store.values(`SELECT record FROM ${table}`));

test("rows between two damaged places are restored as well", async () => {
  const folder = await filledStore();
  for (const place of [0.3, 0.5, 0.7]) damage(folder, place, 4096);
  const damaged = await Store.open(folder);
  expect(() => readAll(damaged)).toThrow("malformed");
  await damaged.close();
  const store = await Store.open(folder);
  expect(countOf(store, "threads") + countOf(store, "messages")).toBeGreaterThan(1.8 * THREADS);
  await store.close();
});

test("damage that is found while reading is repaired at the next start, and readable records are kept", async () => {
  const folder = await filledStore();
  damage(folder, 0.5, 20_000);
  const damaged = await Store.open(folder);
  expect(() => readAll(damaged)).toThrow("malformed");
  await damaged.close();

  const store = await Store.open(folder);
  const [threads = [], messages = []] = readAll(store);
  expect(threads.length + messages.length).toBeGreaterThan(THREADS);
  expect(store.values("PRAGMA integrity_check")).toEqual(["ok"]);
  expect(store.values("PRAGMA foreign_key_check")).toEqual([]);
  await store.close();
  await (await Store.open(folder)).close();
  expect(readdirSync(folder).filter((name) => /^store-damaged.*db$/.test(name))).toHaveLength(1);
});
