import type { Element, Nodes } from "hast";
import { visit } from "unist-util-visit";
import { expect, test } from "vitest";
import { sourceDigest } from "../../../shared/reports/index.ts";
import { prepareReport } from "./report.ts";
import { passageAt } from "./rewrite/passage.ts";

function prepared(source: string, ranges: object[] = []) {
  const rewrite_highlights = { revision_id: "rev_1", offset_unit: "utf8_byte", ranges };
  const provenance = {
    document_id: "doc_1",
    revision_id: "rev_1",
    content_sha256: sourceDigest(source),
    rewrite_highlights,
  };
  return prepareReport(source, JSON.stringify(provenance));
}

/** Returns the text without ⟦ and ⟧, and the range of bytes between them. */
function selected(marked: string) {
  const [before = "", inside = "", after = ""] = marked.split(/[⟦⟧]/);
  return {
    source: before + inside + after,
    startByte: Buffer.byteLength(before),
    endByte: Buffer.byteLength(before + inside),
  };
}

function elements(tree: Nodes, tagName: string): Element[] {
  const found: Element[] = [];
  visit(tree, "element", (element) => {
    if (element.tagName === tagName) found.push(element);
  });
  return found;
}

const textOf = (node: Nodes): string =>
  node.type === "text" ? node.value : "children" in node ? node.children.map(textOf).join("") : "";

test.each([
  ["😀é⟦1\\*2 &amp; &x; 😀⟧字", "1*2 & &x; 😀", true],
  ["> 甲⟦乙 \r\n> 丙⟧丁", "乙 丙", true],
  ["甲⟦乙**丙~~丁~~**戊⟧", "乙丙丁戊", true],
  ["# 题⟦目\n\n正⟧文", "目\n正", true],
  ["[链⟦接文⟧字](https://a.example)", "接文", true],
  ["⟦增长[[1]](https://a.example)。⟧", "增长[1]。", true],
  ["- 外\n  - ⟦内一\n  - 内二⟧", "内一\n内二", true],
  ["- ⟦外\n  - 内⟧", "外\n内", false],
  ["⟦增长[[1]](https://a.example)⟧", "增长[1", false],
  ["⟦[[1]](https://a.example)⟧", "[1]", false],
  ["⟦[链接](https://a.example)后⟧", "链接后", false],
  ["⟦甲`码`乙⟧", "甲乙", false],
  ["⟦甲![图](a.png)乙⟧", "甲乙", false],
  ["⟦甲  \n乙⟧", "甲\n乙", false],
  ["⟦甲\n\n---\n\n乙⟧", "甲\n乙", false],
  ["⟦甲⟧<b>乙</b>", "甲", false],
  ["⟦甲⟧<https://a.example>", "甲", false],
  ["⟦所以⟧[会涨](#inference:1)", "所以", false],
])("the passage %j, shown as %j, can be rewritten: %s", (marked, shown, isRewritable) => {
  const { source, ...span } = selected(marked);
  const { map } = prepared(source);
  expect(map && passageAt(map, span, shown)).toEqual(
    isRewritable ? { protocolVersion: 2, ...span, selectedText: shown } : undefined,
  );
});

test("each slot is rendered as a span, also in all kinds of lists, and the rest is unchanged", () => {
  const source =
    "甲\n乙 *丙* 丁[[1]](u)`码`戊  \n己\n\n- [x] 完成\n  - 内 **粗**\n  - $x$ 式\n\n1. 松\n\n   二段\n\n   ```\n   码\n   ```\n\n   三段\n\n| 表 |\n| - |";
  const { tree, map } = prepared(source);
  const spans = elements(tree, "span").map((span) => [span.properties.dataDeepresearchSlotId, textOf(span)]);
  expect(spans).toEqual(map?.slots.filter(({ kind }) => kind === "text").map(({ slotId, text }) => [slotId, text]));
  expect(spans.at(-1)?.[1]).toBe("三段");
  expect(textOf(tree)).toBe(textOf(prepareReport(source).tree));
});

test.each([
  ["paragraph", ["😀", "乙*"]],
  ["heading", []],
])("a highlight for a %s covers %j of a paragraph", (unit_type, marks) => {
  const { source, startByte, endByte } = selected("甲⟦😀**乙\\*丙⟧**丁");
  const { tree } = prepared(source, [{ start_byte: startByte - 1, end_byte: endByte - 1, unit_type }]);
  expect(elements(tree, "mark").map(textOf)).toEqual(marks);
});

test("links become citations by number, address and occurrence", () => {
  const anchor = (id: number, reference_index: number, occurrence: number) => ({
    id,
    reference_index,
    url: "u",
    ordinal: id,
    occurrence,
  });
  const file = {
    schema_version: "1.1",
    citations: [],
    citation_anchors: [anchor(8, 1, 1), anchor(7, 1, 0), anchor(9, 2, 1)],
  };
  const { tree } = prepareReport("[[1]](v)[[1]](u)[[2]](u)[[1]](u)[[2]](u)[[1]](u)", "", JSON.stringify(file));
  expect(elements(tree, "a").map(({ properties }) => properties.href)).toEqual([
    "v",
    "#cite:7",
    "u",
    "#cite:8",
    "u",
    "u",
  ]);
});

test("the mark of an inference includes the punctuation after it", () => {
  for (const { tree } of [prepareReport, prepared].map((prepare) =>
    prepare("[会涨](#inference:1)，所以[会跌](#inference:2)吗"),
  )) {
    expect(
      elements(tree, "a").map(({ properties }) => properties.dataDeepresearchInferenceTrailingPunctuation),
    ).toEqual(["，", undefined]);
    expect(textOf(tree)).toBe("会涨所以会跌吗");
  }
});

test("front matter isn't read as a heading, and text between two horizontal rules isn't read as front matter", () => {
  const headings = (source: string) => elements(prepareReport(source).tree, "h2").map(textOf);
  expect(headings("---\nname: review\ndescription: 评估\n---\n\n## 步骤")).toEqual(["步骤"]);
  expect(headings("---\n\n结论\n---\n")).toEqual(["结论"]);
});
