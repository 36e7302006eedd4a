import { expect, test } from "vitest";
import { buildPathCrumbs, isWindowsListing } from "./path-crumbs.ts";

test.each([
  ["C:\\Users\\me", ["C: C:\\", "Users C:\\Users", "me C:\\Users\\me"]],
  ["d:/资料/报价", ["d: d:\\", "资料 d:/资料", "报价 d:/资料/报价"]],
  ["C:\\", ["C: C:\\"]],
  ["/home/me", ["Home "]],
  ["/home/me/docs/a", ["Home ", "docs /home/me/docs", "a /home/me/docs/a"]],
  ["/home/me2/docs", ["home /home", "me2 /home/me2", "docs /home/me2/docs"]],
  ["/usr/local", ["usr /usr", "local /usr/local"]],
  ["\\\\server\\share\\b", ["share \\\\server\\share", "b \\\\server\\share\\b"]],
  ["/", []],
])("the steps of %s", (path, steps) => {
  expect(buildPathCrumbs(path, "/home/me").map((crumb) => `${crumb.label} ${crumb.path}`)).toEqual(steps);
});

test("a listing of a Windows folder is recognised by its paths or drives", () => {
  const listing = { current: "/a", homePath: "/home/me", entries: [] };
  expect(
    [undefined, listing, { ...listing, homePath: "c:/me" }, { ...listing, drives: [] }].map(isWindowsListing),
  ).toEqual([false, false, true, true]);
});
