import { expect, test } from "vitest";
import { mergeAttachments, pastedImageName } from "./merging.ts";

const PASTED = "图片-20240305-090703042";

test.each([
  ["image.PNG", "image/png", `${PASTED}.PNG`],
  ["", "image/svg+xml", `${PASTED}.svg`],
  ["", "", PASTED],
])("a pasted picture called %j, of the type %j", (name, type, expected) => {
  expect(pastedImageName({ name, type }, new Date(2024, 2, 5, 9, 7, 3, 42))).toBe(expected);
});

test.each([
  [["A.docx", "b.md"], ["a.DOCX"], ["a.DOCX", "b.md"], 0],
  [[`${PASTED}.png`], [`${PASTED}.png`, `${PASTED}.png`], [`${PASTED}.png`, `${PASTED}(1).png`, `${PASTED}(2).png`], 0],
  [["a", "b", `${PASTED}.png`], ["c", "B", `${PASTED}.png`], ["a", "B", `${PASTED}.png`], 2],
])("with a limit of three attachments, %j are followed by %j", (held, incoming, names, dropped) => {
  const files = (list: string[]) => list.map((name) => new File([], name));
  const merged = mergeAttachments(files(held), files(incoming), 3);
  expect([merged.files.map(({ name }) => name), merged.dropped]).toEqual([names, dropped]);
});
