import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { readJson, readJsonSync } from "./small-files.ts";

test.each([
  ["at once", async (path: string) => readJsonSync(path)],
  ["in the background", readJson],
])("read %s, only a missing file is empty, and a damaged one is kept", async (_, read) => {
  const folder = mkdtempSync(join(tmpdir(), "small-files-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, "settings.json");
  expect(await read(path)).toBeUndefined();
  writeFileSync(path, '{"one":1}');
  expect(await read(path)).toEqual({ one: 1 });

  writeFileSync(path, '{"one":');
  expect(await read(path)).toBeUndefined();
  expect([existsSync(path), readFileSync(`${path}.damaged`, "utf8")]).toEqual([false, '{"one":']);
  // The path is a folder, which can't be read as a file.
  mkdirSync(path);
  await expect(read(path)).rejects.toThrow("EISDIR");
});
