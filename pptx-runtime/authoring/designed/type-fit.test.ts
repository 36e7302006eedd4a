import { expect, test } from "vitest";
import { evenLines, lineCount, titleLines } from "./type-fit.ts";

test.each([
  ["轻风 Air：戴一整天，忘了它", ["轻风 Air：", "戴一整天，忘了它"]],
  ["三号产线自动化改造项目复盘", ["三号产线自动化", "改造项目复盘"]],
  ["Halving emissions is within reach", ["Halving emissions", "is within reach"]],
  ["We ask for €4 million to secure the site", ["We ask for", "€4 million to", "secure the site"]],
  ["今年要做好的三件大事", ["今年要做好的", "三件大事"]],
  ["请同意一月三十一日关闭旧集群", ["请同意一月", "三十一日", "关闭旧集群"]],
  ["新品介绍", ["新品介绍"]],
  ["Inscrivez-vous avant midi", ["Inscrivez-vous", "avant midi"]],
])("the title %s is wrapped between words, after punctuation if possible", (title, lines) => {
  expect(titleLines(title, 68, 650)).toEqual(lines);
});

test.each([
  ["糖尿病进步较慢，饮食是关键", 240, "糖尿病进步较慢，\n饮食是关键"],
  ["定方案、调药，每季度面诊一次。", 156, "定方案、调\n药，每季度\n面诊一次。"],
  ["建好的厕所没人修", 100, "建好的厕所没人修"],
  ["Response times have recovered at last", 300, "Response times have recovered at last"],
])("Chinese text is wrapped without a last line of one or two characters: %s", (text, width, lines) => {
  expect(evenLines({ text, size: 20 }, width)).toBe(lines);
});

test("a word that is longer than a line counts as several lines", () => {
  const line = { text: "Donaudampfschifffahrtsgesellschaft", size: 40 };
  expect(lineCount(line, 300)).toBeGreaterThan(1);
  expect(lineCount({ ...line, text: `${line.text}\n${line.text}` }, 300)).toBe(2 * lineCount(line, 300));
});
