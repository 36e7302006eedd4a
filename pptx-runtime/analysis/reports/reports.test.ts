import { expect, test } from "vitest";
import {
  countContentBlocks,
  formatLayoutDensity,
  formatLayoutWhitespace,
  largestFreeRegion,
  renderPageMarkdown,
} from "../index.ts";
import { group, pageOf, pagesOf, panel, picture, text } from "../testing/pages.ts";

const CARD = [
  panel(8, [64, 160, 560, 400], "F3F4F6"),
  text(
    9,
    [88, 184, 512, 120],
    [
      ["Revenue up 12%", { px: 24, color: "2563EB" }],
      ["Costs flat", { px: 18, color: "333333" }],
    ],
  ),
];

test("renderPageMarkdown shows a page's rows and columns, its style values and its free room", async () => {
  const page = await pageOf([
    picture(3, [0, 0, 1280, 720]),
    text(2, [64, 40, 1152, 80], "Quarterly results", { px: 32 }),
    ...CARD,
    picture(12, [680, 160, 536, 400]),
    text(14, [64, 640, 600, 30], "Source: internal data", { px: 14, color: "6B7280" }),
  ]);
  expect(
    renderPageMarkdown(page, 2)
      .split("\n")
      .filter((line) => !/^(Legend|This is| {2}\(the|$)/.test(line)),
  ).toEqual([
    "P2 · 1280x720px · 3 bands · widest 2 column(s)",
    "| y | col 1 | col 2 |",
    "| --- | --- | --- |",
    "| 6-17% | **Quarterly results** `32px` _(full width)_ |  |",
    "| 22-78% | ▢ *Revenue up 12%* `24px blue` · Costs flat `18px` | **▣ picture** |",
    "| 89-93% | Source: internal data `14px blue` _(full width)_ |  |",
    "style values (for composing on this frame)",
    "  background #FFFFFF · accent #2563EB  title 32px left #222222 (size measured; alignment inferred)",
    "  measured dominant text 14px #6B7280 (not a semantic role)",
    "  suggested sizes (derived from measured title 32px; not measured roles): heading 17.6px #222222 · detail 14.1px #2563EB · subtitle 14.1px #2563EB",
    "  card none · margin 5% · body band 26%-93%",
    "  line spacing — · paragraph gap — · gap between stacked boxes —",
    "elements 5 · body occupies 16/22 vertical bands · ink 51% · 1 alignment column(s) · type ladder 32/24/14px",
    "text 63 characters in 5 blocks (12.6 per block)",
    "largest free area 100%x11% at (0%,78%)",
  ]);
});

test("renderPageMarkdown shows a grouped card like an ungrouped one", async () => {
  expect(renderPageMarkdown(await pageOf([group(7, [64, 160, 560, 400], ...CARD)]), 1)).toContain(
    "| 22-78% | ▢ **Revenue up 12%** `24px blue` · Costs flat `18px` |",
  );
});

test("largestFreeRegion takes the upper of two equal regions, and skips one that is larger but below the minimum size", async () => {
  expect(largestFreeRegion(await pageOf([panel(2, [0, 240, 1280, 240])]))).toEqual({ x: 0, y: 0, w: 1, h: 1 / 3 });
  const page = await pageOf([panel(2, [0, 80, 1280, 400]), panel(3, [320, 480, 960, 240])]);
  expect(largestFreeRegion(page)).toEqual({ x: 0, y: 0, w: 1, h: 1 / 9 });
  expect(largestFreeRegion(page, { w: 0.25, h: 0.14 })).toEqual({ x: 0, y: 2 / 3, w: 0.25, h: 1 / 3 });
});

test("the whitespace report counts the empty part of a text frame and shapes in the background's colour as empty", async () => {
  const slides = await pagesOf(
    [text(2, [0, 0, 1280, 600], "Hi"), panel(3, [0, 300, 900, 300], "FFFFFF")],
    [panel(2, [0, 0, 640, 720])],
  );
  expect(formatLayoutWhitespace({ slides }, [9, 1, 0, 1])).toBe(
    "P1 (index 0): largest empty area 1280x693px at (0,27), covering 96%; P2 (index 1): 640x720px at (640,0), covering 50% — reference only",
  );
  expect(formatLayoutWhitespace({ slides }, [9])).toBeUndefined();
});

test("the density report flags sparse, empty and invisible cards, but not on the first page", async () => {
  const shapes = [
    ...CARD,
    panel(3, [680, 160, 200, 200]),
    panel(4, [900, 160, 200, 200], "FFFFFF"),
    text(5, [910, 320, 180, 30], "Enough words"),
  ];
  const slides = await pagesOf(shapes, shapes, []);
  expect(formatLayoutDensity({ slides }, [1])).toMatch(
    /^P2 \(index 1\): 37 characters in 5 blocks \(7 per block\); type 24\/20px; 1 sparse card\(s\): e_8\(shape\) 560×400px — content ends at \d+% .* 21 characters inside; 1 empty card\(s\): e_3.*; 1 invisible card\(s\): e_4.* — P2 \(under ~300 characters, one empty block covering \d+%, 1 sparse card\(s\), 1 empty card\(s\), 1 invisible card\(s\)\)\. Applies to content pages only;.*leave it$/,
  );
  expect(formatLayoutDensity({ slides }, [0])).toMatch(/invisible — reference only$/);
  expect(formatLayoutDensity({ slides }, [2])).toBeUndefined();
  expect(countContentBlocks(slides[1]!)).toBe(3);
});
