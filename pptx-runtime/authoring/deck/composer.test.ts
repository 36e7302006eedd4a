import { expect, test } from "vitest";
import { auditSlideLayout } from "../../analysis/index.ts";
import {
  contentRegionFraction,
  type PlainBlock,
  planDeck,
  plannedContentOps,
  roleBackgroundOps,
  roleBackgroundsFileSchema,
} from "../index.ts";
import { applied, boxOf, SIZE } from "../testing/applied.ts";

const canvas = { width: 1280, height: 720 };
const contentRegion = contentRegionFraction({ x: 64, y: 120, cx: 1152, cy: 540 }, canvas);
const STYLE = { accent: "#C2410C", card: { fill: "#F3F4F6", stroke: "#D1D5DB" } };
const TITLE: PlainBlock = { kind: "text", role: "title", text: "Results" };
const bullets = (count: number): PlainBlock => ({ kind: "bullets", items: Array(count).fill("Point") });
const cards = (count: number): PlainBlock => ({
  kind: "cards",
  items: Array(count).fill({ title: "Card", body: "Words" }),
});
const plan = (blocks: PlainBlock[], region = contentRegion) =>
  planDeck({ pages: [{ role: "content", blocks }] }, { contentRegion: region })[0]!;
const stacked = ({ blocks }: ReturnType<typeof plan>) =>
  blocks.map(({ region }) => [region.y, region.h].map((share) => Number(share.toFixed(4))));

test("blocks that are too high together all shrink, except for the title", () => {
  expect(stacked(plan([TITLE, bullets(4), cards(3)]))).toEqual([
    [0.1667, 0.16],
    [0.3467, 0.2895],
    [0.6561, 0.2605],
  ]);
});

test("a block without enough space is reported", () => {
  const page = plan([bullets(10), bullets(10), bullets(10), cards(8)], { x: 0, y: 0.2, w: 1, h: 0.3 });
  expect(stacked(page)).toEqual([
    [0.2, 0.124],
    [0.344, 0.124],
    [0.488, 0.012],
  ]);
  expect(page.droppedBlocks).toEqual([{ blockIndex: 3, kind: "cards" }]);
});

test("slides with every kind of block pass the layout audit", async () => {
  const kpi: PlainBlock = {
    kind: "kpi",
    items: [
      { label: "Growth", value: "12%", note: "YoY" },
      { label: "Sites", value: "7" },
    ],
  };
  const pages = [plan([TITLE, kpi, { kind: "callout", text: "Note" }]), plan([bullets(2), cards(5)])];
  const { slides, infos } = await applied(
    [[], []],
    pages.flatMap((page, index) => plannedContentOps(index, page, SIZE, STYLE)),
  );
  expect(slides.flatMap((slide) => auditSlideLayout(slide))).toEqual([]);
  expect(infos[0]!.map((info) => [info.text, info.fill ?? info.fontSizePt])).toEqual([
    ["Results", 28],
    ["", "#F3F4F6"],
    ["12%", 38],
    ["Growth\nYoY", 10],
    ["", "#F3F4F6"],
    ["7", 38],
    ["Sites", 10],
    ["", "#C2410C"],
    ["Note", 14],
  ]);
  expect(infos[1]!.filter(({ fill }) => fill).map(({ x }) => x)).toEqual([64, 357, 650, 943, 64]);
});

test("cards in a region smaller than the gaps between them can still be added", async () => {
  await applied([[]], plannedContentOps(0, plan([cards(8)], { x: 0, y: 0, w: 1, h: 0.01 }), SIZE, STYLE));
});

test("the background layers of a role become a background, a picture and an overlay on each of its slides", async () => {
  const stops = [
    { position_pct: 100, color: "#000000", opacity_pct: 80 },
    { position_pct: 0, color: "#102030" },
  ];
  const layers = [
    {
      kind: "gradient",
      z_index: 3,
      fill_opacity_pct: 50,
      bbox_pct: { x: 50, y: 0, w: 50, h: 25 },
      fill: { gradient: { angle_deg: 90, stops } },
    },
    { kind: "image", z_index: 2, asset_path: "constructor" },
    { kind: "solid", z_index: 1, fill: { color: "#0F172A" } },
  ];
  const roleBackgrounds = {
    ...roleBackgroundsFileSchema.parse({ variants: [{ page_role: "cover", layers }] }),
    canvas,
  };
  const pages = planDeck(
    { pages: ["cover", "cover", "content"].map((role) => ({ role, blocks: [] })), roleBackgrounds },
    { contentRegion },
  );
  expect(pages.map(({ placement }) => placement)).toEqual(["bookend", "bookend", "chrome"]);
  expect(roleBackgroundOps(0, pages[0]!.background, { constructor: "asset" }).map(({ op }) => op)).toEqual([
    "setBackground",
    "addPicture",
    "addElement",
    "setFill",
  ]);

  const skipped: string[] = [];
  const ops = pages.flatMap(({ background }, index) =>
    roleBackgroundOps(index, background, {}, (path) => skipped.push(path)),
  );
  expect(skipped).toEqual(["constructor", "constructor"]);
  const { slides, infos } = await applied(
    [[], [], []],
    ops.map((op) => (op.offset ? { ...op, offset: { x: 0, y: 0, cx: 9525, cy: 9525 } } : op)),
  );
  expect(ops[1]!.offset).toEqual({ x: 640, y: 0, cx: 640, cy: 180 });
  expect(infos.map((page) => page.map(boxOf).length)).toEqual([1, 1, 0]);
  expect(slides[1]).toMatchObject({
    background: { color: "#0F172A" },
    nodes: [
      {
        fill: {
          angleDeg: 90,
          stops: [
            { pos: 0, color: "#10203080" },
            { pos: 1, color: "#00000066" },
          ],
        },
      },
    ],
  });
});
