import { expect, test } from "vitest";
import { buildPrintDocumentHtml, type PrintDocumentOptions, parsePrintRange } from "../index.ts";

test.each([
  ["1-3, 5", [0, 1, 2, 4]],
  ["3，1、2；2", [0, 1, 2]],
  ["2–4", [1, 2, 3]],
  ["02 - 3　5", [1, 2, 4]],
  ...["", ", ;", "0", "6", "4-2", "1-", "1-3-5", "１", "1, 2, x"].map((text) => [text, undefined]),
] as [string, number[] | undefined][])("the range %j", (text, indices) => {
  expect(parsePrintRange(text, 5)).toEqual(indices);
});

const SEVEN = { srcs: [..."abcdefg"], ratio: 16 / 9 };

test.each<[Omit<PrintDocumentOptions, "srcs" | "ratio">, string, string]>([
  [{ layout: "full", orientation: "landscape" }, "13.333in 7.5in", "a b c d e f g"],
  [{ layout: "notes" }, "8.27in 11.69in", "a b c d e f g"],
  [{ layout: "handout2", orientation: "landscape" }, "11.69in 8.27in", "ab cd ef g"],
  [{ layout: "handout3" }, "8.27in 11.69in", "abc def g"],
  [{ layout: "handout6" }, "8.27in 11.69in", "abcdef g"],
])("%j", (options, size, slidesByPage) => {
  const html = buildPrintDocumentHtml({ ...SEVEN, ...options });
  const pages = html.split('<div class="page">').slice(1);
  expect(html).toContain(`@page{size:${size};`);
  expect(pages.map((page) => page.match(/(?<=src=")\w/g)?.join("")).join(" ")).toBe(slidesByPage);
});

test("a note is text, whatever it holds, and a preview numbers its pages", () => {
  const html = buildPrintDocumentHtml({ ...SEVEN, layout: "notes", notes: ["", "</body> &\nmore"], preview: true });
  expect(html).toMatch(/src="b".*&lt;\/body&gt; &amp;<br>more.*>2 \/ 7</);
  expect(html.match(/<\/body>/g)).toHaveLength(1);
});
