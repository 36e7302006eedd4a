import { expect, test } from "vitest";
import { normalizeMentions, normalizeSkillPhrases } from "./clean-ups.ts";

test.each([
  ["@设计助手 画图\n@设计助手", "@designer 画图\n@designer"],
  ["a@设计助手 @设计助手们", "a@设计助手 @设计助手们"],
  ["@CODEX @c++ @文件", "@CODEX @cpp @文件"],
])("the mentions of %j", (text, normal) => {
  const options = [
    { label: "设计助手 (设计)", insert: "@designer " },
    { label: "@Codex", insert: "@codex" },
    { label: "C++", insert: "@cpp" },
    { label: "文件", insert: "/文件" },
  ];
  expect(normalizeMentions(text, options)).toBe(normal);
});

test.each([
  ["请使用 数据分析 技能", ["数据", " 数据分析"], "请[[skill:数据分析]]"],
  ["使用绘图技能", ["数据分析"], "使用绘图技能"],
  ["使用绘图技能再使用排版技能", [], "[[skill:绘图]]再[[skill:排版]]"],
  ["使用它，提升技能", [], "使用它，提升技能"],
])("the skills of %j among %j", (text, names, normal) => {
  expect(normalizeSkillPhrases(text, names)).toBe(normal);
});
