import { expect, test } from "vitest";
import { isSamePath, resolveInProject, toProjectRelativePath } from "./index.ts";

test.each([
  ["/p/out/a.md", "/p//out/./a.md", true],
  ["C:\\P\\A.md", "c:/p/a.md", true],
  ["/p/A.md", "/p/a.md", false],
])("%s and %s name the same file: %s", (one, other, isSame) => {
  expect(isSamePath(one, other)).toBe(isSame);
});

test.each([
  ["/p/out/a.md", "/p/", "out/a.md"],
  ["c:\\WORK\\p\\Out\\a.md", "C:\\work\\P", "Out/a.md"],
  ["./out/a.md", undefined, "out/a.md"],
  ["/project-2/a.md", "/project", undefined],
  ["/p/../a.md", "/p", undefined],
  ["/p/a.md", undefined, undefined],
  ["a.md:stream", "/p", undefined],
])("%s within %s is %s", (path, root, relative) => {
  expect(toProjectRelativePath(path, root)).toBe(relative);
});

test("a relative path is resolved in the project's own spelling, and never out of it", () => {
  expect(resolveInProject("input/a.pptx", "C:\\p\\")).toBe("C:\\p\\input\\a.pptx");
  expect(resolveInProject("../a.pptx", "/p")).toBeUndefined();
});
