import { expect, test } from "vitest";
import { arrangeOutlinePages, outlineIntroduction, outlinePages, rewriteOutlinePageTitle } from "./outline-text.ts";

const OUTLINE = `# 三季度回顾
给管理层，十分钟

### P1: 封面
- 日期
### P2：
  - **标题**：增长
- P1 客户贡献六成
P3 的图沿用
### P3
**标题**: 计划
`;

test("the outline is divided into pages by their headings, with the title there or in the next line", () => {
  expect(outlineIntroduction(OUTLINE)).toEqual({ name: "三季度回顾", body: "给管理层，十分钟" });
  expect(outlinePages(OUTLINE)).toEqual([
    { lineIndex: 3, pageNumber: 1, title: "封面", body: "- 日期" },
    { lineIndex: 5, pageNumber: 2, title: "增长", body: "- P1 客户贡献六成\nP3 的图沿用" },
    { lineIndex: 9, pageNumber: 3, title: "计划", body: "" },
  ]);
  expect(outlinePages("P1: 封面\r\n要点\r\nP2: 结论").map(({ title, body }) => [title, body])).toEqual([
    ["封面", "要点"],
    ["结论", ""],
  ]);
  expect(outlinePages("第一页讲增长")).toEqual([]);
});

test.each([
  [0, "P1: 开场", "### P1: 开场"],
  [1, "收入", "- **标题**：收入"],
  [2, "P3：下一步", "**标题**:下一步"],
])("a new title of page %i is written in the line that has the title", (place, title, line) => {
  const page = outlinePages(OUTLINE)[place]!;
  const changed = rewriteOutlinePageTitle(OUTLINE, page, title);
  const before = OUTLINE.split("\n");
  expect(changed.split("\n").filter((one) => !before.includes(one))).toEqual([line]);
  expect(outlinePages(changed)[place]?.title).toBe(title.replace(/^P\d+[:：] ?/, ""));
});

test("a new title adds no Markdown to a plain heading, and keeps the spaces that are being typed", () => {
  const text = "P1: 封面\nP2: 结论";
  expect(rewriteOutlinePageTitle(text, { lineIndex: 1, pageNumber: 2 }, "结论 ")).toBe("P1: 封面\nP2: 结论 ");
  const empty = rewriteOutlinePageTitle(text, { lineIndex: 0, pageNumber: 1 }, "");
  expect(outlinePages(empty).map(({ title }) => title)).toEqual(["", "结论"]);
});

test("pages are moved and removed with their texts", () => {
  const titles = (text: string) => outlinePages(text).map(({ pageNumber, title, body }) => [pageNumber, title, body]);
  const moved = arrangeOutlinePages(OUTLINE, [0, 2, 1]);
  expect(titles(moved)).toEqual([
    [1, "封面", "- 日期"],
    [2, "计划", ""],
    [3, "增长", "- P1 客户贡献六成\nP3 的图沿用"],
  ]);
  expect(outlineIntroduction(moved).name).toBe("三季度回顾");
  expect(titles(arrangeOutlinePages(OUTLINE, [2]))).toEqual([[1, "计划", ""]]);
});
