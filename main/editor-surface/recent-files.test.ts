import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DesktopApp } from "@quorvel/desktop";
import { expect, test } from "vitest";
import { scratchFolder } from "../../pptx-runtime/testing/scratch.ts";
import { RecentFiles, recentFilesOf } from "./recent-files.ts";

test("additions at the same moment all arrive, newest first, once each and twenty at most", async () => {
  const path = join(scratchFolder(), "new", "recent.json");
  const decks = Array.from({ length: 22 }, (_, number) => `/decks/${number}.pptx`);
  const recent = new RecentFiles(path);
  await Promise.all([...decks, "/decks/9.pptx"].map((deck) => recent.add(deck)));
  const others = decks.slice(2).filter((deck) => deck !== "/decks/9.pptx");
  expect(await new RecentFiles(path).list()).toEqual(["/decks/9.pptx", ...others.reverse()]);
});

test("what was opened last is in the list before the disk has stored it", async () => {
  const app = new DesktopApp({ name: "test", userDataFolder: scratchFolder() });
  const stored = ["/a.xlsx", "/b.xlsx"].map((path) => recentFilesOf(app, "xlsx").add(path));
  expect(await recentFilesOf(app, "xlsx").list()).toEqual(["/b.xlsx", "/a.xlsx"]);
  await Promise.all(stored);
});

test("a list that can't be written doesn't delay opening and saving", async () => {
  const path = join(scratchFolder(), "recent.json");
  mkdirSync(path);
  const recent = new RecentFiles(path);
  await recent.add("/a.pptx");
  expect(await recent.list()).toEqual(["/a.pptx"]);
});

test.each([
  ['["/a.pptx", 4, "/b.pptx"]', ["/a.pptx", "/b.pptx"]],
  ['{"0": "/a.pptx"}', []],
  ['["/a.pp', []],
])("the file %s reads as %j", async (content, paths) => {
  const path = join(scratchFolder(), "recent.json");
  writeFileSync(path, content);
  expect(await new RecentFiles(path).list()).toEqual(paths);
});
