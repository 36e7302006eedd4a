import { expect, test } from "vitest";
import { detectSiteBuilderIntent, detectSiteQuickAction } from "../index.ts";

test.each([
  ["[[quick_action:智能网页]] 本地站点： 做一个番茄钟", "做一个番茄钟"],
  ["[[quick_action:智能网页]]", ""],
  ["做一个番茄钟", undefined],
])("the quick action in %j asks for %j", (message, prompt) => {
  expect(detectSiteQuickAction(message)?.prompt).toBe(prompt);
});

test.each([
  ["请用 `workbench-builder` 技能，做一个番茄钟", "做一个番茄钟"],
  ["[[skill:workbench-builder]] 做一个记账页，", "做一个记账页"],
  ["/workbench-builder 做一个报名表", "做一个报名表"],
  ["做一个报名表，使用智能网页搭建", "做一个报名表"],
  ["/workbench-builder", undefined],
  ["/workbench-builder 是什么", undefined],
  ["/workbench-builders 做一个报名表", undefined],
  ["解释 [[skill:workbench-builder]] 的作用", undefined],
  ["请介绍一下怎么使用站点搭建做网页", undefined],
  ["做一个报名表，不要用站点搭建", undefined],
  ["文档里写着“使用站点搭建”，帮我改改错字", undefined],
  ["看看这段：\n```\n使用站点搭建 做网页\n```", undefined],
  ["> 使用站点搭建做网页\n这句话通顺吗", undefined],
  ["使用站点搭建，只分析这份资料", undefined],
])("%j asks for %j", (message, prompt) => {
  expect(detectSiteBuilderIntent(message)?.prompt).toBe(prompt);
});
