import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, posix } from "node:path";
import { expect, test } from "vitest";
import { ROOT, sourceFiles } from "../../../scripts/source-files.ts";

const FOLDER = "renderer/workbook/grid-extensions";
const README = readFileSync(join(ROOT, FOLDER, "README.md"), "utf8");

/** Matches code that replaces methods of the grid. */
const REPLACES = /\bwrapMethod\(|\.prototype\b|\bReflect\.set\(/;

test("the README names each file that replaces methods of the grid", () => {
  const named = new Set(Array.from(README.matchAll(/\]\(([^)]+)\)/g), ([, path = ""]) => posix.join(FOLDER, path)));
  const files = sourceFiles("renderer/workbook/").filter(
    (path) => !/\.test\.tsx?$|\/testing\//.test(path) && REPLACES.test(readFileSync(join(ROOT, path), "utf8")),
  );
  expect(files.length).toBeGreaterThan(0);
  // `wrapMethod` is defined in the excluded file.
  expect(files.filter((path) => !named.has(path) && path !== "renderer/workbook/grid/patches.ts")).toEqual([]);
});

test("the grid has all methods that the README lists as replaced", () => {
  const grid = join(ROOT, "node_modules/@univerjs");
  const files = readdirSync(grid).flatMap((name) =>
    ["index.js", "facade.js"].map((file) => join(grid, name, "lib/es", file)),
  );
  const code = files.filter((path) => existsSync(path)).map((path) => readFileSync(path, "utf8"));
  const known = new Set(code.join("\n").match(/[\w$]+/g));
  const replaced = Array.from(README.matchAll(/^- (.*?): /gm), ([, what = ""]) => what)
    .filter((what) => !what.includes("the browser's own"))
    .flatMap((what) => Array.from(what.matchAll(/`([^`]+)`/g), ([, name = ""]) => name.split(".")).flat());
  expect(replaced.length).toBeGreaterThan(0);
  expect(replaced.filter((name) => !name.includes("…") && !known.has(name))).toEqual([]);
});
