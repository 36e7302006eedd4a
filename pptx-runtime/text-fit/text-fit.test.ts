import { expect, test } from "vitest";
import { openPptx } from "../file/index.ts";
import { buildRenderSlide, type ShapeRenderNode } from "../render/index.ts";
import { buildDeck, groupXml, shapeXml, solidFillXml } from "../testing/index.ts";
import { type FontSizeRequest, positionedTextBounds, suggestFontSize, visualBounds } from "./index.ts";

const paragraphs = '<a:p><a:r><a:rPr sz="1400"/><a:t>Some words that need a little room</a:t></a:r></a:p>';
const shapes = [
  shapeXml({ id: 2, box: [0, 0, 2400000, 320000], paragraphs }),
  shapeXml({ id: 3, box: [0, 0, 300000, 100000], paragraphs }),
  shapeXml({ id: 4, paragraphs }).replace("<a:xfrm>", '<a:xfrm rot="60000">'),
  shapeXml({ id: 5, text: " ", properties: solidFillXml("112233") }),
  groupXml([shapeXml({ id: 7, paragraphs })], { id: 6 }),
];
const { deck } = await openPptx(buildDeck({ slides: [{ shapes }] }));
const slide = deck.slides[0]!;
const OPTIONS = { fitWidthPx: 640 };
const suggest = (request: FontSizeRequest) => suggestFontSize(slide, deck.size, OPTIONS, { slideIndex: 0, ...request });

test("the suggested font size is the largest that fits, in half points, and the slide isn't changed", () => {
  const before = structuredClone(slide);
  const answer = suggest({ elementId: "e_2" });
  const size = answer.suggestedFontSizePt!;
  expect(answer).toMatchObject({
    status: "fits",
    maxFontSizePt: 14,
    attempts: (14 - size) * 2 + 1,
    current: { fits: false },
    suggested: { lineCount: 1 },
    operations: [{ op: "setFont", target: { slide: 0, el: "e_2" }, font: { fontSizePt: size } }],
  });
  expect(suggest({ elementId: "e_2", minFontSizePt: size + 0.5 }).status).toBe("no_fit");
  expect(slide).toEqual(before);
});

test.each([
  [{}, { status: "no_fit", attempts: 13, suggestedFontSizePt: null }],
  [{ minFontSizePt: 12, maxFontSizePt: 12 }, { attempts: 1 }],
  [{ minFontSizePt: 12.2, maxFontSizePt: 13.37 }, { attempts: 4 }],
  [
    { box: { x: 0, y: 0, cx: 9e6, cy: 9e5 } },
    { attempts: 1, operations: [{ op: "setTransform", unit: "emu" }, { op: "setFont" }] },
  ],
])("a frame that is far too small, with %j", (request, expected) => {
  expect(suggest({ elementId: "e_3", ...request })).toMatchObject(expected);
});

test.each([
  [{ elementId: "e_4" }, "Only unrotated, unflipped"],
  [{ elementId: "e_5" }, "no non-empty text"],
  [{ elementId: "e_6" }, "one top-level text/shape element"],
  [{ elementId: "e_7" }, "one top-level text/shape element"],
  [{ elementId: "e_2", box: { x: 0, y: 0, cx: 0, cy: 1 } }, "positive width/height"],
  [{ elementId: "e_2", maxFontSizePt: 250 }, "received minFontSizePt=8, maxFontSizePt=250."],
])("%j is refused", (request, message) => {
  expect(() => suggest(request)).toThrow(message);
});

test("the measured bounds of glyphs are only used if all runs have them, and nothing else is drawn", () => {
  const { nodes } = buildRenderSlide(slide, deck.size, OPTIONS);
  const [node, , , filled] = nodes.filter(
    (each): each is ShapeRenderNode => each.type === "shape" || each.type === "text",
  );
  const { insets, lines } = node!.text!;
  expect([visualBounds(node!).inkKind, visualBounds(filled!).inkKind]).toEqual(["fallback-box", "exact-box"]);

  const runs = lines.flatMap((line) => line.runs);
  for (const [at, run] of runs.entries())
    Object.assign(run, { ink: { x0: at, y0: 1, x1: 30, y1: 5 }, inkEpsilonPx: 0.25 });
  const visual = visualBounds(node!);
  expect(visual).toEqual({
    ink: { x: insets.l, y: insets.t + 1, w: 30, h: 4 },
    inkKind: "trusted-ink",
    inkEpsilonPx: 0.25,
  });
  expect(positionedTextBounds(node!, visual)).toBe(visual.ink);
  runs[0]!.underline = true;
  expect(visualBounds(node!).inkKind).toBe("fallback-box");
});
