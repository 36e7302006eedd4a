import { expect, test } from "vitest";
import { normalizeExpertRecords } from "../agents/expert-catalogue.ts";
import { parseContextBudget } from "./form/context-budget.tsx";
import { customizedExpertName } from "./market-copy.ts";

test.each([
  [[], "财务专家 - 自定义"],
  [["财务专家 - 自定义", "财务专家 - 自定义 2"], "财务专家 - 自定义 3"],
])("a copy beside %j is named %s", (taken, name) => {
  expect(customizedExpertName(" 财务专家 ", taken)).toBe(name);
});

test.each([
  [["", " ", "", ""], null],
  [["1000", "", "", ""], "上下文预算要么全部留空，要么 4 项都填写"],
  [["1000", "2000", "20", "0"], "上下文预算必须是正整数"],
  [["1000", "2000", "x", "9"], "上下文预算必须是正整数"],
  [
    [" 8000 ", "2000", "20", "12a"],
    { maxPromptTokens: 8000, maxContextTokens: 2000, maxMessages: 20, maxContentLengthPerMsg: 12 },
  ],
])("the budget %j", (texts, budget) => {
  expect(parseContextBudget(texts)).toEqual(budget);
});

test("missing fields of a market entry get defaults, and only entries without an id are left out", () => {
  const entries = [
    {
      expertId: "tax-expert",
      displayName: null,
      category: "astrology",
      avatar: 7,
      visibility: "PRIVATE",
      requiredConnectors: ["企业信息"],
    },
    { displayName: "甲" },
    3,
  ];
  expect(normalizeExpertRecords(entries)).toEqual([
    {
      expertId: "tax-expert",
      displayName: "tax expert",
      category: "office",
      nickname: "",
      avatar: "",
      roleDescription: "",
      personality: "",
      skills: [],
      requiredConnectors: ["企业信息"],
      defaultModel: "",
      providerProfileId: "",
      imageModel: "",
      imageAccountRef: "",
      visibility: "public",
    },
  ]);
});
