import { strFromU8, unzipSync } from "fflate";
import { expect, test } from "vitest";
import { TINY_PNG } from "../../../pptx-runtime/testing/index.ts";
import { CHAT_DIALECT } from "../markdown/dialect.ts";
import { buildWordFile } from "./word-file.ts";

/** Returns a function that reads the parts of the file as text. */
async function wordPartsOf(markdown: string): Promise<(name: string) => string> {
  const tree = CHAT_DIALECT.toHtmlTree(CHAT_DIALECT.parse(markdown));
  const parts = unzipSync(Buffer.from(await buildWordFile(tree, "小结"), "base64"));
  return (name) => strFromU8(parts[name] ?? new Uint8Array());
}

/** The text of each paragraph, after the number and the level of its list. */
const paragraphsOf = (xml: string) =>
  xml.split("</w:p>").map((paragraph) => {
    const [, level, list] = /<w:ilvl w:val="(\d)"\/><w:numId w:val="(\d+)"\/>/.exec(paragraph) ?? [];
    const text = [...paragraph.matchAll(/<w:t[ >][^<]*?>?([^<>]*)<\/w:t>/g)].map((match) => match[1]).join("");
    return (level ? `${list}.${level} ` : "") + text;
  });

test("lists nest, each numbered list begins anew, and an item's later paragraphs have no number", async () => {
  const part = await wordPartsOf("1. 甲\n\n   又\n   1. 子\n2. 乙\n\n正文\n\n5. 丙\n");
  const [first, second, inner, last] = paragraphsOf(part("word/document.xml")).filter((text) => /^\d/.test(text));
  const list = (text = "") => text.split(".")[0];
  expect([first, second, inner, last].map((text = "") => text.replace(/^\d+/, ""))).toEqual([
    ".0 甲",
    ".1 子",
    ".0 乙",
    ".0 丙",
  ]);
  expect(list(first)).toBe(list(inner));
  expect(new Set([list(first), list(second), list(last)]).size).toBe(3);
  expect(part("word/numbering.xml")).toContain('<w:start w:val="5"/>');
});

test("characters that XML or Word don't allow are removed, and only web addresses become links", async () => {
  const part = await wordPartsOf("a < b & \u0007c [站](https://example.com/?a=1&b=2) [本地](file:///etc/passwd)");
  expect(part("word/document.xml")).toContain("a &lt; b &amp; c ");
  const links = part("word/_rels/document.xml.rels").match(/Target="[^"]*" TargetMode="External"/g);
  expect(links).toEqual(['Target="https://example.com/?a=1&amp;b=2" TargetMode="External"']);
});

test("tables keep their head and alignment, and a picture its size", async () => {
  const png = `data:image/png;base64,${Buffer.from(TINY_PNG).toString("base64")}`;
  const tree = CHAT_DIALECT.toHtmlTree(CHAT_DIALECT.parse("| 名 | 数 |\n|---|--:|\n| 甲 | 1 |"));
  const img = {
    type: "element",
    tagName: "img",
    properties: { src: png, width: 96, height: 48 },
    children: [],
  } as const;
  const parts = unzipSync(
    Buffer.from(await buildWordFile({ ...tree, children: [...tree.children, { ...img, children: [] }] }, ""), "base64"),
  );
  const xml = strFromU8(parts["word/document.xml"] ?? new Uint8Array());
  expect(xml.match(/<w:tblHeader\/>/g)).toHaveLength(1);
  expect(xml.match(/<w:jc w:val="right"\/>/g)).toHaveLength(2);
  expect(xml).toContain('<wp:extent cx="914400" cy="457200"/>');
  const [media = ""] = Object.keys(parts).filter((name) => name.endsWith(".png"));
  expect(Buffer.from(parts[media] ?? [])).toEqual(Buffer.from(TINY_PNG));
});

test.each([
  ["\\left(\\frac{a}{b}\\right)^2", "<m:sSup><m:sSupPr/><m:e><m:d><m:dPr/><m:e><m:f>"],
  ["\\sqrt[3]{x_1}", "<m:rad><m:radPr/><m:deg><m:r><m:t>3"],
  ["\\begin{matrix}a&b\\end{matrix}", "<m:m><m:mr><m:e><m:r><m:t>a</m:t></m:r></m:e><m:e>"],
  ["\\boxed{a}", "\\boxed{a}</w:t>"],
  ["\\frac{a", "\\frac{a</w:t>"],
])("the formula %s is converted to one of Word, or written as text", async (tex, xml) => {
  const part = await wordPartsOf(`甲 $$${tex}$$ 乙`);
  expect(part("word/document.xml")).toContain(xml);
});
