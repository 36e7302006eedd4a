import { expect, test } from "vitest";
import { pageOf, text } from "../../../pptx-runtime/analysis/testing/pages.ts";
import { shapeXml } from "../../../pptx-runtime/testing/index.ts";
import { slideOutline } from "./slide-outline.ts";

const figure = text(7, [80, 300, 500, 120], "4.2 亿", { px: 90 });
const note = text(8, [80, 440, 500, 40], "营业收入");
const slot = shapeXml({
  id: 2,
  placeholder: 'type="title"',
  box: [900_000, 5_000_000, 6_000_000, 600_000],
  text: "概况",
});

test.each([
  ["its title, wherever that is on the slide", [note, figure, slot], "概况", ["4.2 亿", "营业收入"]],
  [
    "the heading at the top of a freely drawn slide, below a small label",
    [figure, text(3, [80, 70, 900, 50], "收入增长 40%", { px: 36 }), text(4, [80, 30, 200, 20], "回顾", { px: 14 })],
    "收入增长 40%",
    ["回顾", "4.2 亿"],
  ],
  ["the largest type of a cover", [figure, note], "4.2 亿", ["营业收入"]],
])("a slide is called by %s", async (_case, shapes, title, lines) => {
  expect(slideOutline(await pageOf(shapes))).toEqual({ title, lines });
});
