import { expect, test } from "vitest";
import { LocalFilesSchema } from "../../../shared/conversation/index.ts";
import type { CallBackend } from "../host.ts";
import { candidatesFor, placeUnder } from "./references.ts";
import { projectResources } from "./resources.ts";
import { inlineCssImports } from "./style-sheets.ts";

const PLACE = { projectPath: "C:\\Work\\T1", folder: "out/site" };

test.each([
  ["img/a%20b.png?v=1#x", ["out/site/img/a b.png", "out/img/a b.png"]],
  ["100%.png", ["out/site/100%.png", "out/100%.png"]],
  ["../../a.png", ["a.png"]],
  ["../../../T2/a.png", []],
  ["%2e%2e/..\\%2E%2E%2fa.png", []],
  ["file:///c:/work/t1/in/a.png", ["in/a.png"]],
  ["C:\\Work\\T1\\..\\T2\\a.png", []],
  ["/uploads/1/a.png", ["out/site/uploads/1/a.png", "out/uploads/1/a.png"]],
  ["\\\\server\\share\\a.png", []],
  ["https://example.com/a.png", []],
  ["a%00.png", []],
  ["#top", []],
])("%s means %j", (reference, paths) => {
  expect(candidatesFor(reference, PLACE)).toEqual(paths);
});

test.each([
  ["assets/", "out/site/assets"],
  ["..", "out"],
  ["other.html", "out/site"],
  ["https://example.com/", undefined],
])("under the base %s, references start in %s", (base, folder) => {
  expect(placeUnder(base, PLACE)?.folder).toBe(folder);
});

async function inline(css: string, files: Record<string, string>) {
  const requests: string[][] = [];
  async function answer(_route: string, { body }: { body?: unknown }) {
    const { paths } = LocalFilesSchema.parse(body);
    requests.push(paths);
    return {
      results: paths.map((path) => ({ path, ok: path in files, content: files[path], contentBase64: files[path] })),
    };
  }
  const text = await inlineCssImports(css, PLACE, projectResources(answer as CallBackend, PLACE.projectPath));
  return {
    text: decodeURIComponent(decodeURIComponent(text)).replaceAll("data:text/css;charset=utf-8,", ""),
    requests,
  };
}

test.each([
  ["a media list is kept", `@IMPORT url( "a.css" ) print;`, { "out/site/a.css": "a{}" }, `@import url("a{}") print;`],
  ["what is missing stays", `@import 'a.css'; b{x:url(b.png)}`, {}, `@import 'a.css'; b{x:url(b.png)}`],
  ["a comment is left alone", "/* url(a.svg) */", { "out/site/a.svg": "QQ==" }, "/* url(a.svg) */"],
  [
    "an imported sheet has its own folder",
    `@import 'css/a.css';`,
    { "out/site/css/a.css": "a{x:url(i.svg)}", "out/site/css/i.svg": "QQ==" },
    `@import url("a{x:url("data:image/svg+xml;base64,QQ==")}");`,
  ],
  [
    "a circle of imports ends",
    `@import 'a.css';`,
    { "out/site/a.css": "@import 'b.css';", "out/site/b.css": "@import 'a.css';" },
    `@import url("@import url("@import 'a.css';");");`,
  ],
])("%s", async (_name, css, files, expected) => {
  expect((await inline(css, files)).text).toBe(expected);
});

test("many pictures are read with few requests, and each only once", async () => {
  const css = Array.from({ length: 300 }, (_, index) => `url(${index % 150}.png)`).join();
  expect((await inline(css, {})).requests.map(({ length }) => length)).toEqual([200, 100]);
});
