import { expect, test } from "vitest";
import type { AgentEventBody } from "../../../shared/conversation/index.ts";
import { formatFileKindLabel } from "../file-face/file-kinds.ts";
import { replyOf } from "../messages/testing/replies.ts";
import { pairAudioCompanions } from "./audio-companions.ts";
import { latestFileDelivery } from "./deliveries.ts";
import { collectGeneratedFiles, fileEntry } from "./generated-files.ts";
import { filterFileTree, treeRows } from "./list/file-tree.ts";
import { pagedDecksOf } from "./slide-pages.ts";

const sent = (...paths: string[]): AgentEventBody => ({ type: "send_file_ready", paths });
const wrote = (detail: string, toolName = "write_file"): AgentEventBody => ({
  type: "tool_result",
  toolCallId: "c",
  toolName,
  detail,
});
const page = (number: number) => wrote(`Wrote output/季报/pages/page-${number}.html.`);

test.each([
  ["C:\\a\\销售.CSV", 1536, "Excel | 1.5KB"],
  ["/a/方案#2.docx", 10 * 1024, "Word | 10KB"],
  ["/a/b.svg?v=2", 0, "Image | 0B"],
  ["/a/.env.local", 3.25 * 1024 * 1024, "Code | 3.3MB"],
  ["/a.md/b.zip", -1, "File"],
])("the label of %s", (path, size, label) => {
  expect(formatFileKindLabel(path, size)).toBe(label);
});

test("a file that is delivered twice has one card, and two that differ in case have two", () => {
  const reply = replyOf(sent("/p/a.md", "/p/b.md"), sent("/p/A.md", "/p//a.md"));
  expect(collectGeneratedFiles([reply], "/p")).toMatchObject([
    { name: "a.md", fallbackGeneratedAt: 50_000 },
    { name: "b.md" },
    { name: "A.md" },
  ]);
});

test("pages are shown as one deck, unless there is a presentation beside them", () => {
  const others = [wrote("Error: output/季报/pages/page-3.html"), wrote("Wrote x/pages/page-4.html.", "read_file")];
  const pages = [page(2), page(1), ...others, sent("/p/output/季报/pages/page-1.html", "/p/说明.md")];
  const first = replyOf(page(10), ...pages);
  expect(collectGeneratedFiles([first], "/p")).toMatchObject([
    { name: "季报", path: "/p/output/季报/pages/page-1.html", pptPagesDir: "/p/output/季报/pages" },
    { name: "说明.md" },
  ]);
  const edit = replyOf(wrote("Edited /p/output/季报/pages/page-2.html.", "edit_file"));
  const numbers = pagedDecksOf([first, edit], "/p").map(({ slides }) => slides.map(({ pageNumber }) => pageNumber));
  expect(numbers).toEqual([[1, 2, 10]]);
  const finished = collectGeneratedFiles([first, replyOf(sent("/p/output/季报/终稿.pptx"))], "/p");
  expect(finished.map(({ name }) => name)).toEqual(["说明.md", "终稿.pptx"]);
});

test("the first file of the latest delivery is opened, and further pages of a deck don't count as new", () => {
  expect(latestFileDelivery([replyOf(sent("/p/a")), replyOf(sent("/p/b", "/p/c"))], "/p")?.path).toBe("/p/b");
  expect(latestFileDelivery([{ ...replyOf(sent("/p/a")), type: "user" }], "/p")).toBeUndefined();
  const unasked = replyOf({ type: "send_file_ready", paths: ["/p/c"], metadata: { isQuiet: true } });
  expect(latestFileDelivery([replyOf(sent("/p/a")), unasked], "/p")?.path).toBe("/p/a");
  const begun = latestFileDelivery([replyOf(page(1))], "/p");
  expect(begun?.path).toBe("/p/output/季报/pages/page-1.html");
  expect(latestFileDelivery([replyOf(page(1), page(2), page(1))], "/p")).toEqual(begun);
});

test("the cover and the lyrics of a song are found in its folder by their names", () => {
  const paths = ["/p/other.png", "/q/song.lrc", "/p/song.mp3", "/p/song-cover.png", "/p/words.lrc"];
  const { companions, absorbed } = pairAudioCompanions(paths.map((path) => fileEntry(path, 0)));
  expect(companions.get("/p/song.mp3")).toEqual({ coverPath: "/p/song-cover.png", lyricsPath: "/p/words.lrc" });
  expect(paths.filter((path) => !absorbed.has(path))).toEqual(["/p/other.png", "/q/song.lrc", "/p/song.mp3"]);
  const poster = pairAudioCompanions(["/p/song.mp3", "/p/海报.png"].map((path) => fileEntry(path, 0)));
  expect(poster.absorbed.size).toBe(0);
});

test.each([
  ["", "out|  Old|    a.md|  b2.md|  b10.md|a.txt"],
  [" A.MD", "out|  Old|    a.md"],
  ["old", "out|  Old|    a.md"],
  ["project", ""],
])("the tree under the search %j", (query, rows) => {
  const entries = ["a.txt", "out", "out\\b10.md", "out\\b2.md", "out\\Old", "out\\Old\\a.md"].map((path) => ({
    name: path.replace(/.*\\/, ""),
    path: `C:\\Project\\${path}`,
    isDirectory: !path.includes("."),
  }));
  const shown = treeRows(filterFileTree(entries, query, "C:\\Project\\"), "C:\\Project\\", () => true);
  expect(shown.map(({ depth, name }) => "  ".repeat(depth) + name).join("|")).toBe(rows);
});
