import { expect, test } from "vitest";
import { collectNodeInfos } from "../../analysis/index.ts";
import { rendered } from "../../analysis/testing/pages.ts";
import { extractMergeSlideSource, mergeSlideFromSource, openPptx } from "../../file/index.ts";
import { buildDeck, packageProblems, TINY_PNG } from "../../testing/index.ts";
import { buildGeneratedPagePptx, parseGeneratedPageSpec } from "../index.ts";

const BOX = { x: 10, y: 20, w: 400, h: 400 };
const RECT = { type: "shape", ...BOX, fill: "abc" };
const image = (url: string) => ({ type: "image", ...BOX, url });
const answer = (...elements: unknown[]) =>
  `Here you are: ${JSON.stringify({ background: "#102030", elements })} Enjoy.`;

test.each([
  ["no page today", "no JSON object found in the output"],
  ['{"elements":[]} }', "invalid JSON: "],
  ["{}", 'the "elements" array is missing or empty'],
  [answer({ ...RECT, x: true }), "no valid elements (element 0: missing/non-numeric x/y/w/h, dropped)"],
  [answer({ ...RECT, y: 720 }), "outside the canvas"],
  [answer({ ...RECT, w: 0.5, h: 0 }), "empty after clamping"],
  [answer({ ...RECT, fill: "red" }), "shape has no appearance"],
  [answer({ type: "text", ...BOX, paragraphs: [{ runs: [{ text: " " }] }] }), "text element has no text"],
  [answer(image("http://a/b.png")), "image URL or image count is invalid"],
])("%s fails", (raw, error) => {
  expect(parseGeneratedPageSpec(raw)).toEqual({ ok: false, error: expect.stringContaining(error) });
});

test("the numbers of images and elements are limited", () => {
  const parsed = parseGeneratedPageSpec(answer(...Array(9).fill(image("https://a")), ...Array(42).fill(RECT)));
  expect(parsed).toMatchObject({
    spec: { elements: { length: 48 } },
    warnings: [expect.stringContaining("element 8: image"), "element cap 48 reached; the rest were dropped"],
  });
});

test("a page description becomes a valid deck, without the images that couldn't be loaded", async () => {
  const asked: string[] = [];
  const fetchImage = async (url: string) => {
    asked.push(url);
    if (url.endsWith("gone")) throw new Error("refused");
    return { bytes: TINY_PNG, ext: "png", natural: { width: 2000, height: 1000 } };
  };
  const paragraphs = [
    {
      bullet: true,
      align: "center",
      lineSpacingPct: 20,
      runs: [{ text: "A & B", sizePt: 300, color: "fff", eaFont: "宋体" }],
    },
  ];
  const built = await buildGeneratedPagePptx(
    answer(
      { ...RECT, shape: "star7", radius: 12, x: "-100", stroke: { color: "#11223380" } },
      { type: "text", ...BOX, x: 1200, paragraphs, valign: "middle" },
      { type: "shape", shape: "lineArrow", ...BOX },
      { ...RECT, y: 500, h: 0 },
      image("https://a/gone"),
      image("https://a/ok"),
      image("https://a/gone"),
    ),
    { fetchImage },
  );
  if (!built.ok) throw new Error(built.error);
  expect([asked.length, built.imageFailures]).toEqual([2, ["https://a/gone", "https://a/gone"]]);
  expect(await packageProblems(built.bytes)).toEqual([]);
  const opened = await openPptx(built.bytes);
  const slide = rendered(opened)[0]!;
  expect(slide.background).toEqual({ kind: "solid", color: "#102030" });
  expect(collectNodeInfos(slide)).toMatchObject([
    { x: 0, w: 300, fill: "#AABBCC", strokeColor: "#112233" },
    { w: 80, text: "A & B", fontSizePt: 160, textColor: "#FFFFFF" },
    { strokeColor: "#000000" },
    { y: 500, w: 400, h: 1, fill: "#AABBCC" },
    { type: "picture" },
  ]);
  expect(slide.nodes[4]).toMatchObject({ srcRect: { l: 0.25, r: 0.25, t: 0 } });
  const [first, second] = opened.deck.slides[0]!.elements;
  expect(first).not.toHaveProperty("adjust");
  expect(second).toMatchObject({
    text: {
      anchor: "middle",
      paragraphs: [
        { align: "center", lineHeight: 60, indent: -228600, bullet: { char: "•" }, runs: [{ eaFont: "宋体" }] },
      ],
    },
  });
});

test("a generated page is scaled to a deck of another size, and its elements spread over the height", async () => {
  const words = (fields: object, paragraph: object = {}) => ({
    ...fields,
    paragraphs: [{ spaceBeforePt: 8, ...paragraph, runs: [{ text: "Words" }] }],
  });
  const built = await buildGeneratedPagePptx(
    answer(
      words({ type: "shape", x: 0, y: 0, w: 1280, h: 80, fill: "#AABBCC", valign: "bottom" }),
      words({ type: "text", x: 80, y: 160, w: 640, h: 39 }, { bullet: true }),
      { type: "shape", shape: "line", x: 80, y: 240, w: 640, h: 1, stroke: { color: "#112233", widthPt: 4 } },
      { type: "image", url: "https://a/right-half", x: 640, y: 0, w: 640, h: 720 },
    ),
    { fetchImage: async () => ({ bytes: TINY_PNG, ext: "png", natural: { width: 640, height: 720 } }) },
  );
  const source = built.ok && (await extractMergeSlideSource(built.bytes));
  const opened = await openPptx(buildDeck({ size: { cx: 9_144_000, cy: 6_858_000 } }));
  const landed = source && mergeSlideFromSource(opened, source);
  expect(landed).toMatchObject({
    elements: [
      { transform: { offset: { x: 0, y: 0, cx: 9_144_000, cy: 571_500 } } },
      {
        // The page is 240 px higher than the described one. Elements move down by their share of that: 80 of the 600 px
        // without elements are above this text.
        transform: { offset: { x: 571_500, y: 1_371_600, cx: 4_572_000, cy: 278_606 } },
        text: { paragraphs: [{ marL: 171_450, spaceBefore: 6, runs: [{ fontSize: 13.5 }] }] },
      },
      { stroke: { width: 38_100 } },
      {
        transform: { offset: { x: 4_572_000, y: 0, cx: 4_572_000, cy: 6_858_000 } },
        srcRect: { l: 0.125, t: 0, r: 0.125, b: 0 },
      },
    ],
  });
});
