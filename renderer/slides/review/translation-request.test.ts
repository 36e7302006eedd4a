import { expect, test } from "vitest";
import { aiPresetRequestSchema } from "../../../pptx-runtime/contract/index.ts";
import { translationRequest } from "./translation-request.ts";

test.each([
  ["current", "zh", ["b"], "把当前页的所有文本翻译成日语"],
  ["selected", "zh", ["a", "d"], "把选中的 2 页的所有文本翻译成日语"],
  ["deck", "zh-TW", ["a", "b", "c", "d"], "把整份簡報所有頁面的文字翻譯成日语"],
  ["selected", "ja", ["a", "d"], "Translate all text on the 2 selected slides into 日语"],
] as const)("the request for %s in %s passes the bridge's check", (scope, pageLanguage, slideIds, words) => {
  const place = { slideIds: [..."abcd"], current: 1, selected: [0, 3], pageLanguage };
  const request = aiPresetRequestSchema.parse(translationRequest(scope, { code: "ja", name: "日语" }, place));
  expect(request).toMatchObject({ slideIndex: 1, translation: { scope, slideIds, targetLanguage: "ja" } });
  expect(request.prompt).toContain(words);
});
