import type { Stats } from "node:fs";
import { expect, test } from "vitest";
import { ignore } from "../base/waiting.ts";
import { FileChecks, listDrives, placeOf } from "./file-checks.ts";

const found = {} as Stats;

test("a server that doesn't respond occupies a single check, and doesn't delay others", async () => {
  const asked: string[] = [];
  const checks = new FileChecks(
    (path) => {
      asked.push(path);
      return path.startsWith("\\\\gone") ? new Promise<Stats>(ignore) : Promise.resolve(found);
    },
    "win32",
    50,
  );
  const paths = ["\\\\gone\\team\\a.xlsx", "\\\\gone\\team\\b.xlsx", "C:\\a.xlsx", "D:\\b.pptx", "C:\\c.xlsx"];
  const here = [undefined, undefined, found, found, found];
  expect(await Promise.all(paths.map((path) => checks.status(path)))).toEqual(here);
  expect(await Promise.all(paths.map((path) => checks.status(path)))).toEqual(here);
  expect(asked.filter((path) => path.startsWith("\\\\"))).toEqual([paths[0]]);
});

test.each([
  ["\\\\Server\\Team\\2026\\a.xlsx", "win32", "\\\\server\\team\\"],
  ["D:\\R&D\\a.xlsx", "win32", "d:\\"],
  ["/Volumes/Team/2026/a.xlsx", "darwin", "/Volumes/Team"],
] as const)("%s fails like everything else on the same server", (path, system, place) => {
  expect(placeOf(path, system)).toBe(place);
});

test("only Windows has drives", async () => {
  const statusOf = async (path: string) => (["C:\\", "E:\\"].includes(path) ? found : undefined);
  expect([await listDrives("win32", statusOf), await listDrives("linux", statusOf)]).toEqual([["C:\\", "E:\\"], []]);
});
