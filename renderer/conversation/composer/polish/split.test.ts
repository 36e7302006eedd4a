import { expect, test } from "vitest";
import { splitPolishPrompt } from "./split.ts";

const MENTIONS = ["@办公助理", "@办公助理二号 "];

test.each([
  ["[[skill:周报]] 写总结", { prefix: "[[skill:周报]] ", prompt: "写总结" }],
  ["  [[quick_action:幻灯片]][[skill:ppt]]\n@办公助理二号 写总结 ", { prompt: "写总结" }],
  ["[[quick_action:智能网页]] ", { prefix: "[[quick_action:智能网页]] ", prompt: "", capsuleOnlyLabel: "智能网页" }],
  ["写总结", { prefix: "", prompt: "写总结" }],
  [" \n", { prompt: "", disabledReason: expect.stringContaining("先写下") }],
  ["@办公助理 ", { prefix: "@办公助理 ", prompt: "", disabledReason: expect.stringContaining("先写下") }],
  [
    "请 @办公助理 写总结",
    { prefix: "", prompt: "请 @办公助理 写总结", disabledReason: expect.stringContaining("开头") },
  ],
  ["写 [[skill:周报]]", { disabledReason: expect.stringContaining("开头") }],
  ["https://a.cn/b www.c.cn", { disabledReason: expect.stringContaining("链接") }],
])("what of %j may be reworded", (value, expected) => {
  const split = splitPolishPrompt(value, MENTIONS);
  expect(split).toMatchObject(expected);
  expect("disabledReason" in split).toBe("disabledReason" in expected);
});
