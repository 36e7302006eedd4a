/** The ops that insert content and change tables, charts, slides and the deck, on real presentations. */
import { describe, expect, test } from "vitest";
import {
  copyElementData,
  copySlide,
  elementDurableId,
  type OpenedPptx,
  openPptx,
  type SlideElement,
  type SlideModel,
} from "../../../file/index.ts";
import { corpusDecks, TINY_PNG } from "../../../testing/index.ts";
import { applyOps } from "../../testing/apply-ops.ts";

const decks = corpusDecks();
const offset = { x: 0, y: 0, cx: 914400, cy: 914400 };
const image = { bytes: TINY_PNG, ext: "png" };
const text = '<&"$&';
const paragraphs = [{ runs: [{ text }] }];

function elementOps(element: SlideElement, slide: number): object[] {
  const target = { slide, el: elementDurableId(element) };
  const cell = { target, row: 0, col: 0 };
  if (element.type === "picture") return [{ op: "replacePicture", target, ...image }];
  if (element.type === "chart") return [{ op: "setChart", target, patch: { title: text, switchRowCol: true } }];
  if (element.type !== "table") return [];
  return [
    { op: "setTableCell", ...cell, paragraphs: [{ srcPara: 0, runs: [{ text }] }, ...paragraphs] },
    { op: "setTableCellAnchor", ...cell, anchor: "bottom" },
    { op: "setTableColWidth", ...cell, wEmu: 500000 },
    { op: "setTableStyle", target, styleName: "zebraBlue" },
  ];
}

/** All of these ops only change their own slide, so every other slide is shared with the frozen original. */
function slideOps(source: OpenedPptx, first: SlideModel): object[] {
  const target = { slide: 0 };
  const items = first.elements.map((element) => copyElementData(source, first, element));
  return [
    ...source.deck.slides.flatMap(({ elements }, slide) => elements.slice(0, 3).flatMap((el) => elementOps(el, slide))),
    ...(items.length > 0 ? [{ op: "pasteElements", target, items, dx: 5, dy: 5 }] : []),
    { op: "addElement", target, offset, kind: "ellipse", paragraphs },
    { op: "addTable", target, offset, rows: 1, cols: 1, cells: [[paragraphs]] },
    { op: "addChart", target, offset, kind: "pie", categories: [text], series: [{ name: text, values: [1] }] },
    { op: "setBackground", target, kind: "image", source: image },
    { op: "setTransition", target, kind: "morph" },
  ];
}

const deckOps = (source: OpenedPptx) => [
  { op: "duplicateSlide", target: { slide: 0 }, clearText: true },
  { op: "pasteSlide", afterIndex: -1, mode: "source", bundle: copySlide(source, 0) },
  { op: "addSection", atSlideIndex: 1, name: text },
  { op: "deleteSlide", target: { slide: 1 } },
  { op: "setSlideSize", cx: 9000000, cy: 5000000 },
  { op: "applyTheme", name: text, colors: { accent1: "#0F3C78", lt1: "#F8FAFC" } },
];

const outline = ({ deck }: OpenedPptx) =>
  deck.slides.map(({ path, elements }) => [path, elements.map(({ type }) => type)]);

describe.skipIf(decks.length === 0)("real decks", () => {
  test.for(decks)("$name stays sound", async ({ bytes }, { skip }) => {
    const source = await openPptx(bytes).catch(() => undefined);
    const first = source?.deck.slides[0];
    if (!source || !first) return skip();
    for (const ops of [slideOps(source, first), deckOps(source)]) {
      const { opened, reopened } = await applyOps(bytes, ...ops);
      expect(outline(reopened)).toEqual(outline(opened));
    }
  });
});
