import { expect, test } from "vitest";
import { CHAT_DIALECT } from "../markdown/dialect.ts";
import { textOf } from "../markdown/html-tree.ts";
import { sourceList } from "./source-list.ts";

const listOf = (markdown: string, titles?: ReadonlyMap<string, string>) =>
  sourceList(CHAT_DIALECT.toHtmlTree(CHAT_DIALECT.parse(markdown)), titles).map(textOf);

test("a printed text ends with a list of its cited sources, unless it has one", () => {
  const report =
    "涨了[[2]](https://b.example/%E5%B9%B4%E6%8A%A5)，又跌了[[1]](../input/a.pdf)[[2]](https://b.example/%E5%B9%B4%E6%8A%A5)[[3]](../input/总结.docx)。";
  const titles = new Map([
    ["https://b.example/%E5%B9%B4%E6%8A%A5", "年报"],
    ["../input/总结.docx", "二季度工作总结"],
  ]);
  expect(listOf(report, titles)).toEqual([
    "来源",
    "[1] a.pdf",
    "[2] 年报，https://b.example/年报",
    "[3] 二季度工作总结",
  ]);
  expect(
    listOf(`${report}\n\n[甲](../input/a.pdf) [乙](https://b.example/%E5%B9%B4%E6%8A%A5) [丙](../input/总结.docx)`),
  ).toEqual([]);
  expect(listOf("没有来源的 [话](https://c.example)")).toEqual([]);
});
