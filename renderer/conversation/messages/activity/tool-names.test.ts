import { expect, test } from "vitest";
import { describeTool } from "./tool-names.ts";

test.each([
  ["read_file", undefined, "读取文件"],
  ["excel_search", undefined, "查看 Excel 中的工作簿"],
  ["excel_copy_range", undefined, "编辑 Excel 中的工作簿"],
  ["github__search", undefined, "github · search"],
  ["github__search", "搜索代码", "搜索代码"],
  ["unheard_of", undefined, "unheard_of"],
])("%s with the title %s is shown as %s", (tool, title, name) => expect(describeTool(tool, title).name).toBe(name));
