import { afterEach, expect, test, vi } from "vitest";
import { MIB } from "../../../../shared/index.ts";
import { parseSiteKvRecord, SITE_KV_MAX_BYTES, serializeSiteKvValue } from "./kv-records.ts";
import { deleteSiteData, SITES_MAX_LENGTH, siteStorage } from "./site-data.ts";

const ID = "0b0f2c1e-5d0e-4c55-9a55-6f5b8f1f2a10";
const OTHER = "1b0f2c1e-5d0e-4c55-9a55-6f5b8f1f2a10";

afterEach(() => vi.unstubAllGlobals());

function memoryStorage(entries: Record<string, string>): Storage {
  const kept = new Map(Object.entries(entries));
  return {
    getItem: (key) => kept.get(key) ?? null,
    setItem: (key, value) => void kept.set(key, value),
    removeItem: (key) => void kept.delete(key),
    clear: () => kept.clear(),
    key: (index) => [...kept.keys()][index] ?? null,
    get length() {
      return kept.size;
    },
  };
}

/** Grants one lock after the other, like the browser. */
function lockManager(): LockManager {
  let last: Promise<unknown> = Promise.resolve();
  const request = (_: string, work: () => unknown) => (last = last.then(work, work));
  return { request, query: async () => ({}) } as LockManager;
}

const loop: Record<string, unknown> = {};
loop.itself = loop;
const twice = { a: 1 };

test.each([
  [{ at: new Date() }, "普通"],
  [
    {
      get a() {
        return 1;
      },
    },
    "普通",
  ],
  [loop, "有效"],
  [{ [Symbol("a")]: 1 }, "有效"],
  [Number.NaN, "有效"],
  [undefined, "有效"],
  [Object.assign(new Array(3), { 0: 1, 2: 3 }), "稀疏"],
  [Object.assign([1], { name: 2 }), "稀疏"],
  [Object.assign(new Array(2), { 1: 1, name: 2 }), "稀疏"],
  ["中".repeat(SITE_KV_MAX_BYTES / 3), "超过"],
])("%o is refused", (value, why) => {
  expect(() => serializeSiteKvValue(value)).toThrow(why);
});

test("plain JSON is kept as it is", () => {
  expect(serializeSiteKvValue({ one: twice, other: [twice, null] })).toBe('{"one":{"a":1},"other":[{"a":1},null]}');
  expect(serializeSiteKvValue("a".repeat(SITE_KV_MAX_BYTES - 2))).toHaveLength(SITE_KV_MAX_BYTES);
});

test.each([
  [{ deleted: true, revision: 1, updatedAt: 0 }, true],
  [{ deleted: true, revision: 1, updatedAt: 0, value: 1 }, false],
  [{ deleted: false, revision: 1, updatedAt: 0, value: null }, false],
  [{ deleted: false, revision: 0, updatedAt: 0, value: 1 }, false],
  [{ deleted: false, revision: 2 ** 53 - 2, updatedAt: 0, value: 1 }, true],
  [{ deleted: false, revision: 2 ** 53 - 1, updatedAt: 0, value: 1 }, false],
  [{ deleted: false, revision: 1, updatedAt: 0, value: 1, more: 1 }, false],
])("the record %j is complete: %j", (record, isWhole) => {
  const read = () => parseSiteKvRecord(JSON.stringify(record));
  if (isWhole) expect(read()).toEqual(record);
  else expect(read).toThrow("站点数据损坏，原数据未覆盖");
});

test("a site has its own entries, which are deleted with it, even if its page writes again", async () => {
  const storage = memoryStorage({ [`${OTHER}:todos`]: "other", [`${ID}:broken`]: "{" });
  const locks = lockManager();
  const site = siteStorage(ID, storage, locks);
  site.change("todos", "[1]");
  site.change("old", "1");
  site.change("old", undefined);
  site.change("broken", "2");
  expect(await site.entries()).toEqual([["todos", "[1]"]]);
  expect(storage.getItem(`${ID}:broken`)).toBe("{");
  expect(parseSiteKvRecord(storage.getItem(`${ID}:old`) ?? "")).toMatchObject({ deleted: true, revision: 2 });

  const heard = vi.fn(() => expect(storage.getItem(`${ID}:todos`)).not.toBeNull());
  vi.stubGlobal("dispatchEvent", heard);
  const deletion = deleteSiteData(ID, storage, locks);
  site.change("todos", "[2]");
  await deletion;
  await locks.request("", () => {});
  expect(heard).toHaveBeenCalledOnce();
  expect(Array.from({ length: storage.length }, (_, index) => storage.key(index))).toEqual([
    `${OTHER}:todos`,
    `site-deleted:${ID}`,
  ]);
  expect(await siteStorage(ID, storage, locks).entries()).toEqual([]);
  vi.stubGlobal("navigator", {});
  await expect(deleteSiteData(ID, storage)).rejects.toThrow("不支持写入锁");
});

test("the entries of sites are limited, so that there is space for other sites and the page itself", async () => {
  const storage = memoryStorage({ drafts: "a".repeat(MIB / 2) });
  const locks = lockManager();
  const sites = [ID, OTHER].map((id) => siteStorage(id, storage, locks));
  const large = "a".repeat(SITE_KV_MAX_BYTES - 200);
  for (const site of sites) for (const key of ["a", "b", "c", "d"]) site.change(key, large);
  const kept = await Promise.all(sites.map((site) => site.entries()));
  expect(kept.map(({ length }) => length * MIB)).toEqual([SITES_MAX_LENGTH / 2, SITES_MAX_LENGTH / 4]);
  sites[0]?.change("a", "smaller");
  expect(await sites[0]?.entries()).toContainEqual(["a", "smaller"]);
});
