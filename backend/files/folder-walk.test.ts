import { mkdirSync, statSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { kindOf } from "./folder-walk.ts";

test("a folder is recognised even if a listing calls it a link", async () => {
  const folder = join(tmpdir(), `quorvel-kinds-${process.pid}`);
  mkdirSync(join(folder, "文档"), { recursive: true });
  symlinkSync(join(folder, "文档"), join(folder, "link"), "junction");
  const listed = Object.assign(statSync(folder), { isSymbolicLink: () => true, isDirectory: () => false });
  const kinds = await Promise.all(["文档", "link", "gone"].map((name) => kindOf(join(folder, name), listed)));
  expect(kinds.map((kind) => [kind.isDirectory(), kind.isSymbolicLink()])).toEqual([
    [true, false],
    [false, true],
    [false, true],
  ]);
});
