import { expect, test } from "vitest";
import { inferDeckAccent, inferPageStyle, pickStyleDonorIndex } from "../index.ts";
import { pageOf, pagesOf, panel, text } from "../testing/pages.ts";
import { colorName } from "./colors.ts";

const title = (px: number) => text(2, [64, 36, 1152, 72], "Results", { px, color: "102A43" });
const BODY = [
  panel(3, [64, 112, 128, 2], "C2410C"),
  ...[0, 1, 2, 3].map((n) => panel(10 + n, [64 + 290 * n, 200, 270, 200], "F3F4F6", { stroke: "D1D5DB" })),
  text(20, [64, 432, 400, 36], "Pale words that nobody can read here", { px: 16, color: "EEEEEE" }),
  text(21, [64, 480, 400, 36], "Readable", { px: 16, color: "334155" }),
  text(22, [64, 690, 400, 30], "Source", { px: 12 }),
];

test("inferPageStyle reads the fonts, colours, cards and columns of a content page", async () => {
  expect(inferPageStyle(await pageOf([title(32), ...BODY]), "#C2410C")).toMatchObject({
    title: { fontSize: 24, color: "#102A43", x: 0.05, y: 0.05 },
    titleRule: { width: 0.1, height: 3 / 720 },
    heading: { fontSize: 13.2, fontSizePx: 17.6, color: "#102A43" },
    detail: { fontSize: 10.6, fontSizePx: 14.1, color: "#334155" },
    dominantText: { fontSize: 12, color: "#EEEEEE" },
    card: { fill: "#F3F4F6", stroke: "#D1D5DB" },
    columns: 3,
    band: { top: 0.6, bottom: 0.94 },
  });
});

test("inferPageStyle takes no title style from a cover, for which the nearest content page is the style donor", async () => {
  const [cover, content] = [
    [title(48), ...BODY],
    [title(32), ...BODY],
  ];
  const slides = await pagesOf(content, cover, content, [title(32)]);
  const style = inferPageStyle(slides[1]!, "#000000");
  expect(style).toMatchObject({ typeScale: { source: "default", baseTitlePx: 37.3 }, heading: { fontSize: 15.4 } });
  expect(style).not.toHaveProperty("title");
  expect([0, 1, 3].map((anchor) => pickStyleDonorIndex(slides, anchor))).toEqual([0, 2, 2]);
  expect(pickStyleDonorIndex(slides.slice(3), 0)).toBeUndefined();
});

test("a deck's accent is its most vivid colour, however rare", async () => {
  expect(inferDeckAccent(await pagesOf([title(32)], BODY))).toBe("#C2410C");
  expect(inferDeckAccent(await pagesOf([title(32)]))).toBe("#2563EB");
});

test("colours have plain names", () => {
  const names = {
    "#0F3C78": "dark blue",
    "#BFDBFE": "pale blue",
    "#FFC000": "yellow",
    "#14B8A6": "teal",
    "#E11D48": "red",
    "#F2F2F2": "white",
    "#808080": "grey",
    "#333333": "near-black",
    "#2563EB80": undefined,
  };
  expect(Object.keys(names).map(colorName)).toEqual(Object.values(names));
});
