import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { sha256 } from "../../../machine/index.ts";
import { MIB } from "../../../shared/index.ts";
import { folderWith } from "../../base/testing/folder-with.ts";
import { prepareMacosLegacyDataForStartup } from "./before-services.ts";
import { type MirrorProgress, migrateMacosLegacyDataInBackground } from "./beside-services.ts";
import { atomicCopy } from "./whole-files.ts";

const OLD = new Date("2025-01-01");
const LATER = new Date("2025-06-01");
const CATALOG = "config/.quorvel/user-catalogs/u.json";

/** Older data that was last changed long ago, and a data root. */
function machine(older: Record<string, string>, current: Record<string, string> = {}) {
  const [legacyRoot, dataRoot] = [folderWith(older), folderWith(current)];
  for (const name of Object.keys(older)) utimesSync(join(legacyRoot, name), OLD, OLD);
  const roots = { legacyRoot, dataRoot, runtimeRoot: join(dataRoot, "runtime") };
  return {
    legacyRoot,
    dataRoot,
    prepare: () => prepareMacosLegacyDataForStartup(roots),
    mirror() {
      const progress: MirrorProgress[] = [];
      return { summary: migrateMacosLegacyDataInBackground(roots, (one) => progress.push(one)), progress };
    },
    change(name: string, text: string) {
      writeFileSync(join(legacyRoot, name), text);
      utimesSync(join(legacyRoot, name), LATER, LATER);
    },
  };
}

/** Each file's text by its path, without the markers. */
function contents(folder: string): Record<string, string> {
  const names = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(
    (name) => !name.startsWith("macos-legacy") && statSync(join(folder, name)).isFile(),
  );
  return Object.fromEntries(
    names
      .sort()
      .map((name) => [
        name.replaceAll("\\", "/").replace(/-\d{13}/, "-TIME"),
        readFileSync(join(folder, name), "utf8"),
      ]),
  );
}

test("the store, the secrets and the catalogs are copied before the first start, and not again later", async () => {
  const { prepare, legacyRoot, dataRoot } = machine(
    {
      "redis/dump.rdb": "the older store",
      "redis/appendonlydir/1.aof": "log",
      "redis/appendonly.aof": "leases",
      "redis-prod/dump.rdb": "of an even older release",
      "secrets/key": "k",
      [CATALOG]: "{}",
      "config/.quorvel/users/u/user-teams.json": `{"teams":[{"id":"t"}]}`,
      "config/.quorvel/users/u/notes.json": "older",
    },
    {
      "redis-prod/dump.rdb": "empty",
      "redis-prod/appendonlydir/2.aof": "new",
      "users/u/user-teams.json": `{"teams":[]}`,
      "users/u/notes.json": "current",
    },
  );
  expect(await prepare()).toBe("stale AOF archived, redis dump.rdb, secrets(1), agent catalogs(2)");
  expect(contents(dataRoot)).toEqual({
    "redis-prod/dump.rdb": "the older store",
    "redis-prod/dump.rdb.retired-TIME": "empty",
    "redis-prod/appendonlydir/1.aof": "log",
    "redis-prod/appendonlydir.retired-TIME/2.aof": "new",
    "secrets/key": "k",
    "user-catalogs/u.json": "{}",
    "users/u/user-teams.json": `{"teams":[{"id":"t"}]}`,
    "users/u/notes.json": "current",
  });
  expect(contents(legacyRoot)).toMatchObject({ "redis/appendonly.aof.archived-TIME": "leases" });

  // Later changes by the person or the services must be kept.
  rmSync(join(dataRoot, "user-catalogs/u.json"));
  writeFileSync(join(dataRoot, "redis-prod/dump.rdb"), "smaller");
  writeFileSync(join(dataRoot, "secrets/key"), "renewed");
  expect(await prepare()).toBeUndefined();
  expect(await machine({}).prepare()).toBeUndefined();
});

test.each([
  ["is as large", { "redis-prod/dump.rdb": "of a size" }],
  ["has been imported", { "data/.migration/redis-to-sqlite-v1.done": `{"rdbFingerprint":"${sha256("the older")}"}` }],
  ["is one of those", { "data/.migration/redis-to-sqlite-v1.done": `{"rdbFingerprints":["${sha256("the older")}"]}` }],
])("a store that %s isn't copied again", async (_, current) => {
  const { prepare, dataRoot } = machine({ "redis-prod/dump.rdb": "the older" }, current);
  expect(await prepare()).toBeUndefined();
  expect(contents(dataRoot)).toEqual(current);
});

const a = { id: "a", name: "current" };
const olderA = { id: "a", name: "older" };
const b = { id: "b" };

test.each([
  ["no agents", { breeds: [] }, { breeds: [b], x: 1 }, { breeds: [b], x: 1 }],
  [
    "agents",
    { breeds: [a, 7], y: 2 },
    { breeds: [olderA, b, b, 8, {}], roster: { r: 1 }, x: 1 },
    { breeds: [a, 7, b], y: 2, roster: { r: 1 } },
  ],
  [
    "only a roster",
    { roster: { r: 2 } },
    { breeds: [b], roster: { r: 1, s: 1 } },
    { breeds: [b], roster: { r: 2, s: 1 } },
  ],
  ["all of them", { breeds: [a] }, { breeds: [olderA], roster: {} }, undefined],
  ["agents where the older one has none", { breeds: [a] }, { roster: { r: 1 } }, undefined],
  ["something unknown", [a], { breeds: [b] }, undefined],
  ["nothing, and an older one that is damaged", {}, "{", undefined],
])("a catalog with %s", async (_, current, older, merged) => {
  const { prepare, dataRoot } = machine(
    { [CATALOG]: typeof older === "string" ? older : JSON.stringify(older) },
    { "user-catalogs/u.json": JSON.stringify(current) },
  );
  expect(await prepare()).toBe(merged && "agent catalogs(1)");
  expect(JSON.parse(readFileSync(join(dataRoot, "user-catalogs/u.json"), "utf8"))).toEqual(merged ?? current);
});

test("if a folder can't be written, the others are still copied, and it is tried again at the next start", async () => {
  const older = { [CATALOG]: "{}", "config/.quorvel/users/u/a": "a" };
  const { prepare, dataRoot } = machine(older, { "users/u": "in the way" });
  expect(await prepare()).toBe("agent catalogs(1)");
  rmSync(join(dataRoot, "users/u"));
  expect(await prepare()).toBe("agent catalogs(1)");
  expect(await prepare()).toBeUndefined();
});

test("skills and data of the earlier program are copied whenever they change, but don't replace newer files", () => {
  const { mirror, change, legacyRoot, dataRoot } = machine(
    {
      "skills/unused/SKILL.md": "",
      ".quorvel/skills/weekly/SKILL.md": "Write",
      ".quorvel/installed-skills.json": "[]",
      "data/plan.md": "older",
      "data/notes.md": "older",
      "data/deep/storage.sqlite": "would undo the import",
      "data/deep/storage.sqlite-wal": "would ruin the import",
      "data/.migration/redis-to-sqlite-v1.done": "would pretend it",
      "data/audit.db": "older",
      "data/audit.db-wal": "of the older one",
      "data/media.db": "older",
      "data/media.db-wal": "with it",
    },
    { "data/plan.md": "current", "data/audit.db": "current", "data/own.md": "own" },
  );
  symlinkSync(folderWith({ "secret.txt": "outside" }), join(legacyRoot, "data/link"), "junction");
  symlinkSync("/", join(legacyRoot, "data/deep/link"), "junction");
  const carried = {
    "data/audit.db": "current",
    "data/media.db": "older",
    "data/media.db-wal": "with it",
    "data/notes.md": "older",
    "data/own.md": "own",
    "data/plan.md": "current",
    "runtime/.quorvel/installed-skills.json": "[]",
    "runtime/.quorvel/skills/weekly/SKILL.md": "Write",
  };
  expect(mirror()).toEqual({
    summary: "skills(2 files), data(3 files)",
    progress: [
      { category: "skills", copied: 1, total: 8, percentage: 13 },
      { category: "data", copied: 2, total: 8, percentage: 25 },
      { category: "data", copied: 3, total: 8, percentage: 38 },
      { category: "data", copied: 4, total: 8, percentage: 50 },
    ],
  });
  expect(contents(dataRoot)).toEqual(carried);
  expect(mirror()).toEqual({ summary: undefined, progress: [] });

  change("data/notes.md", "newer");
  change("data/media.db", "older");
  change("data/plan.md", "older");
  writeFileSync(join(dataRoot, "data/own.md"), "still");
  expect(mirror()).toMatchObject({ summary: "data(1 files)" });
  expect(contents(dataRoot)).toEqual({ ...carried, "data/notes.md": "newer", "data/own.md": "still" });
});

test.each([
  [19, "data(1 files)", []],
  [20, undefined, [{ category: "迁移中断", copied: 1, total: 21, percentage: 5 }]],
])(
  "after %d failures, all other files are copied, and the next start tries again",
  async (count, summary, interrupted) => {
    const names = Array.from({ length: count }, (_, at) => `data/${at}`);
    const { mirror, dataRoot } = machine(
      { ...Object.fromEntries(names.map((name) => [`${name}/a`, "a"])), "data/sound": "s" },
      Object.fromEntries(names.map((name) => [name, "in the way"])),
    );
    const { progress, ...answer } = mirror();
    expect([answer.summary, progress.slice(1)]).toEqual([summary, interrupted]);
    for (const name of names) rmSync(join(dataRoot, name));
    expect(mirror()).toMatchObject({ summary: `data(${count} files)` });
  },
);

test("a large file that changes during the copy isn't kept, and remains of a crash are ignored", async () => {
  const folder = folderWith({ source: "", "target.incoming": "half" });
  const [source, target] = [join(folder, "source"), join(folder, "target")];
  truncateSync(source, 9 * MIB);
  const writing = `for (;;) require("node:fs").appendFileSync(${JSON.stringify(source)}, "x")`;
  const writer = spawn(process.execPath, ["-e", writing]);
  const copyUntilItFails = () => {
    for (;;) atomicCopy(source, target);
  };
  expect(copyUntilItFails).toThrow("changed while it was copied");
  writer.kill();
  await once(writer, "exit");
  expect(existsSync(`${target}.incoming`)).toBe(false);
  atomicCopy(source, target);
  expect(readFileSync(target).equals(readFileSync(source))).toBe(true);
});

test.runIf(existsSync("/dev/full"))("a full disk ends the pass, and the rest waits for the next start", () => {
  const { mirror, legacyRoot, dataRoot } = machine({ "data/a": "", "data/b": "b" }, { "data/own": "" });
  truncateSync(join(legacyRoot, "data/a"), 8 * MIB);
  symlinkSync("/dev/full", join(dataRoot, "data/a.incoming"));
  expect(mirror).toThrow("ENOSPC");
  expect(readdirSync(join(dataRoot, "data"))).toEqual(["own"]);
  expect(mirror()).toMatchObject({ summary: "data(2 files)" });
});
