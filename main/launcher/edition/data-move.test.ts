import { existsSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../base/testing/folder-with.ts";
import { migrateVespinUserData } from "./data-move.ts";

const MARKER = ".lumaro/.vespin-user-data-migration-v1.json";
const migrate = (home: string, env = {}) => migrateVespinUserData("win32", { HOME: home, ...env }, "vespin");

/** Each file's text by its path, without the marker and the random part of a backup's name. */
function contents(home: string): Record<string, string> {
  const names = readdirSync(home, { recursive: true, encoding: "utf8" }).map((name) => name.replaceAll("\\", "/"));
  const files = names.filter((name) => name !== MARKER && statSync(join(home, name)).isFile());
  return Object.fromEntries(
    files.map((name) => [
      name.replace(/legacy-quorvel-backup\/attempt-\w+/, "BACKUP"),
      readFileSync(join(home, name), "utf8"),
    ]),
  );
}

test("older data are moved once, and conflicting files go to the backup", () => {
  const home = folderWith({
    ".quorvel/projects/a/notes.txt": "moved",
    ".quorvel/store.db-wal": "old journal",
    ".quorvel/skills/old.md": "old skill",
    ".quorvel/distribution.json": "{}",
    ".lumaro/store.db": "new store",
    ".lumaro/skills/new.md": "new skill",
  });
  expect(migrateVespinUserData("linux", { HOME: home }, "vespin")).toBeNull();
  expect(migrate(home, { LUMARO_USER_DATA_ROOT: join(home, "elsewhere") })).toBeNull();
  expect(migrate(home)).toMatchObject({ movedFiles: 4, backedUpFiles: 3 });
  expect(contents(home)).toEqual({
    ".lumaro/projects/a/notes.txt": "moved",
    ".lumaro/store.db": "new store",
    ".lumaro/skills/new.md": "new skill",
    ".lumaro/BACKUP/store.db-wal": "old journal",
    ".lumaro/BACKUP/skills/old.md": "old skill",
    ".lumaro/BACKUP/distribution.json": "{}",
  });
  writeFileSync(join(home, ".quorvel"), "is back");
  expect(migrate(home)).toBeNull();
});

test("an interrupted move resumes by its marker, and never replaces a file", () => {
  const home = folderWith({ ".quorvel/projects/rest.txt": "rest", ".lumaro/projects/rest.txt": "in the way" });
  const [source, target] = [join(home, ".quorvel"), join(home, ".lumaro")];
  const marker = { version: 1, completed: false, source, target, backupNames: [], backupDirectory: null };
  writeFileSync(join(home, MARKER), JSON.stringify({ ...marker, backupNames: ["projects"], backupDirectory: home }));
  expect(() => migrate(home)).toThrow("用户数据迁移标记无效");
  writeFileSync(join(home, MARKER), JSON.stringify(marker));
  expect(() => migrate(home)).toThrow(/用户数据迁移未完成.*迁移目标已存在/);
  rmSync(join(target, "projects/rest.txt"));
  expect(migrate(home)).toEqual({ movedFiles: 1, backedUpFiles: 0, backupDirectory: null });
  expect(contents(home)).toEqual({ ".lumaro/projects/rest.txt": "rest" });
});

test.each([
  [{ ".quorvel/run/API.PID": ` ${process.pid}\n` }, "仍在运行"],
  [{ ".lumaro/run/windows/runtime-state.json": `\uFEFF{"HostPid": ${process.pid}}` }, "仍在运行"],
  [{}, "遇到链接"],
])("with %j nothing moves", (files, complaint) => {
  const home = folderWith({ ".quorvel/a.txt": "stays", ...files });
  if (complaint === "遇到链接") symlinkSync(folderWith(), join(home, ".quorvel/z"), "junction");
  expect(() => migrate(home)).toThrow(complaint);
  expect([existsSync(join(home, ".quorvel/a.txt")), existsSync(join(home, MARKER))]).toEqual([true, false]);
});
