import { expect, test } from "vitest";
import { collectNodeInfos, contentArea, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { deckOf, group, pageOf, panel, picture, text } from "../../analysis/testing/pages.ts";
import { encodePng } from "../../file/index.ts";
import { NodeSlidesRenderResources } from "../../host-services/index.ts";
import { px } from "../../mcp/testing/decks.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import type { RenderSlide } from "../../render/index.ts";
import { type Box, buildDeck, pictureXml, shapeXml } from "../../testing/index.ts";
import { withOpenPlace } from "../pages/additions.ts";
import { rowChanges } from "./changes.ts";

const words = (line: string) => [{ runs: [{ text: line }] }];
const target = { slide: "s_1" };

/** Cards of persons with their photo. */
const persons = [0, 1, 2].flatMap((at) => [
  panel(10 + 10 * at, [60 + 290 * at, 190, 270, 260], "F1F5F9"),
  picture(11 + 10 * at, [145 + 290 * at, 210, 100, 100]),
  text(12 + 10 * at, [80 + 290 * at, 330, 230, 30], ["Ada", "Bo", "Cy"][at]!, { px: 24 }),
]);
const CARD = { op: "addElement", target, kind: "rect", offset: { x: 930, y: 190, cx: 270, cy: 260 }, fill: "#F1F5F9" };
const NAME = { ...CARD, kind: "textbox", offset: { x: 950, y: 330, cx: 230, cy: 30 }, fill: undefined };
const INITIAL = { ...CARD, kind: "ellipse", offset: { x: 1015, y: 210, cx: 100, cy: 100 }, paragraphs: words("D") };

test.each([
  ["in a colour", "#1D4ED8"],
  ["without one", undefined],
])("a circle with an initial, sent %s, takes the place of a new person's photo", async (_, fill) => {
  const { agent, snapshot } = await agentOn(buildDeck(deckOf([persons])));
  const ops = [CARD, { ...INITIAL, fill }, { ...NAME, paragraphs: words("Di") }];
  await agent.call("apply_ops", { ops });
  const infos = collectNodeInfos(snapshot().slides[0]!);
  expect(infos.filter(({ type }) => type === "picture")).toHaveLength(3);
  expect(infos.filter((info) => info.fill === "#F1F5F9")).toHaveLength(4);
  const initial = infos.find((info) => info.text === "D");
  expect(initial).toMatchObject({ x: 1015, y: 210, w: 100, h: 100, align: "center" });
  expect(initial?.fill).toEqual(fill ?? expect.stringMatching(/^#(?!F1F5F9)/));
});

/** How much wider than high the whole image of a picture would be. */
function stretchOf({ id, w, h }: NodeInfo, page: RenderSlide): number {
  const node = nodeIndex(page).get(id);
  const { l, t, r, b } = (node?.type === "picture" && node.srcRect) || { l: 0, t: 0, r: 0, b: 0 };
  return w / (1 - l - r) / (h / (1 - t - b));
}

/** Grouped cards with a picture from edge to edge. */
const cases = [0, 1, 2].map((at) => {
  const x = 60 + 400 * at;
  return group(
    10 + 10 * at,
    [x, 180, 360, 400],
    panel(11 + 10 * at, [x, 180, 360, 400], "F0FDF4"),
    picture(12 + 10 * at, [x, 180, 360, 200]),
    text(13 + 10 * at, [x + 20, 400, 320, 30], ["Fast", "Cheap", "Clear"][at]!, { px: 24 }),
  );
});

test("pictures that fill their cards do so after one is added, and after another one is deleted", async () => {
  const { agent, snapshot } = await agentOn(buildDeck(deckOf([cases])));
  /** Whether each picture fills its card, and how much its image is stretched. */
  const shown = () => {
    const [page] = snapshot().slides;
    const infos = collectNodeInfos(page!);
    const cards = infos.filter((info) => info.fill === "#F0FDF4");
    return infos
      .filter(({ type }) => type === "picture")
      .map((info, at) => {
        const { x, y, w, h } = info;
        const isFilling = Math.abs(cards[at]!.x - x) < 1 && Math.abs(cards[at]!.w - w) < 1 && y === 180 && h === 200;
        return [isFilling, stretchOf(info, page!)];
      });
  };
  const undistorted = [true, expect.closeTo(360 / 200, 1)];
  const card = { ...CARD, offset: { x: 1260, y: 180, cx: 360, cy: 400 }, fill: undefined, paragraphs: words("Green") };
  await agent.call("apply_ops", { ops: [card] });
  expect(shown()).toEqual(Array(4).fill(undistorted));
  await agent.call("apply_ops", { ops: [{ op: "deleteElement", target: { ...target, el: "e_20" } }] });
  expect(shown()).toEqual(Array(3).fill(undistorted));
});

test("the answer says that a new person has the photo of another one", async () => {
  const page = await pageOf(persons);
  const nodes = page.nodes.map((node) => (node.type === "picture" ? { ...node, dataUrl: node.sourceId } : node));
  const { notices } = rowChanges([{ ...CARD, paragraphs: words("Di") }], { ...page, nodes }, contentArea(page));
  expect(notices).toEqual([
    expect.stringMatching(/picture is still that of the entry beside it.* at 1015,210 in 100×100/),
  ]);
});

const grey = (width: number, shade: number) =>
  encodePng({ width, height: 30, channels: 3, data: new Uint8Array(90 * width).fill(shade) });

const photoKinds = {
  pictures: (embed: string, id: number, box: Box) => pictureXml(embed, { id, box }).replace('"rect"', '"ellipse"'),
  "shapes filled with an image": (embed: string, id: number, box: Box) => {
    const properties = `<a:blipFill><a:blip r:embed="${embed}"/><a:srcRect/><a:stretch/></a:blipFill>`;
    return shapeXml({ id, box, preset: "ellipse", properties });
  },
};

test.each(
  Object.entries(photoKinds).flatMap(([kind, photoXml]) => [
    { kind, photoXml, initial: "", isLater: false, hasCards: true },
    { kind, photoXml, initial: "D", isLater: true, hasCards: false },
  ]),
)(
  "a circle stands for a new person's photo where the others are $kind: sent later $isLater, in cards $hasCards",
  async ({ photoXml, initial, isLater, hasCards }) => {
    const shapes = [0, 1, 2].flatMap((at) => [
      ...(hasCards ? [persons[3 * at]!] : []),
      photoXml(`rId${2 + at}`, 11 + 10 * at, px(145 + 290 * at, 210, 100, 100)),
      persons[3 * at + 2]!,
    ]);
    const rels = [0, 1, 2].map((at) => ({ id: `rId${2 + at}`, type: "image", target: `../media/image${at}.png` }));
    const parts = Object.fromEntries([0, 1, 2].map((at) => [`ppt/media/image${at}.png`, grey(30, 80 * at)]));
    const workspaceOptions = { renderResources: new NodeSlidesRenderResources() };
    const { agent, snapshot } = await agentOn(buildDeck({ slides: [{ shapes, rels }], parts }), { workspaceOptions });
    const circle = { ...INITIAL, fill: "#DEE4EC", paragraphs: initial ? words(initial) : undefined };
    const person = [...(hasCards ? [CARD] : []), { ...NAME, paragraphs: words("Di") }];
    for (const ops of isLater ? [person, [circle]] : [[...person, circle]]) await agent.call("apply_ops", { ops });
    const infos = collectNodeInfos(snapshot().slides[0]!);
    const round = infos.filter(({ w, h }) => w === 100 && h === 100);
    expect(round.map(({ x, fill, text: own }) => [x, fill, own])).toEqual([
      [145, undefined, ""],
      [435, undefined, ""],
      [725, undefined, ""],
      [1015, "#DEE4EC", initial],
    ]);
    expect(infos.filter(({ fill }) => fill === "#F1F5F9")).toHaveLength(hasCards ? 4 : 0);
  },
);

test.each(["insert_web_image after the person", "apply_ops after the person", "apply_ops with the person"])(
  "a new person's photo has the round frame of the others: %s",
  async (way) => {
    const photos = [0, 1, 2].map((at) => grey(30, 80 * at));
    const shapes = photos.flatMap((_, at) => {
      const photo = pictureXml(`rId${2 + at}`, { id: 11 + 10 * at, box: px(145 + 290 * at, 210, 100, 100) });
      const name = text(12 + 10 * at, [80 + 290 * at, 330, 230, 30], ["Ada", "Bo", "Cy"][at]!, { px: 24 });
      return [photo.replace('prst="rect"', 'prst="ellipse"'), name];
    });
    const rels = photos.map((_, at) => ({ id: `rId${2 + at}`, type: "image", target: `../media/image${at}.png` }));
    const parts = Object.fromEntries(photos.map((bytes, at) => [`ppt/media/image${at}.png`, bytes]));
    const workspaceOptions = { renderResources: new NodeSlidesRenderResources() };
    const { agent, snapshot } = await agentOn(buildDeck({ slides: [{ shapes, rels }], parts }), { workspaceOptions });
    const source = `data:image/png;base64,${Buffer.from(grey(60, 255)).toString("base64")}`;
    const { assetId } = (await agent.call("register_asset", { kind: "image", source })).json;
    const adding = { op: "addPicture", target, assetId, offset: INITIAL.offset };
    const person = { ...NAME, paragraphs: words("Di") };
    if (way.endsWith("with the person")) await agent.call("apply_ops", { ops: [adding, person] });
    else {
      const { notices } = (await agent.call("apply_ops", { ops: [person] })).json;
      const [x, y, cx, cy] = /at (\d+),(\d+) in (\d+)×(\d+)/.exec(notices.join())!.slice(1).map(Number);
      const offset = { x, y, cx, cy };
      if (way.startsWith("apply_ops")) await agent.call("apply_ops", { ops: [{ ...adding, offset }] });
      else await agent.call("insert_web_image", { slideIndex: 0, url: source, offset });
    }
    const shown = snapshot().slides[0]!.nodes.filter((node) => node.type === "picture");
    expect(new Set(shown.map(({ dataUrl }) => dataUrl)).size).toBe(4);
    expect(shown).toHaveLength(4);
    expect(shown[0]!.clip).toBeDefined();
    expect(shown[3]).toMatchObject({ clip: shown[0]!.clip, srcRect: { l: 0.25, r: 0.25 }, box: { w: 100, h: 100 } });
  },
);

test.each([
  ["from edge to edge", 0, 550, false],
  ["from edge to edge, in groups", 0, 550, true],
  ["within their cards", 20, 400, false],
  ["within their cards, in groups", 20, 400, true],
])("no picture is stretched when a grid gets another column: %s", async (_, inset, width, isGrouped) => {
  const grid = [0, 1, 2, 3].flatMap((at) => {
    const [x, y] = [80 + 570 * (at % 2), 150 + 270 * Math.floor(at / 2)];
    const parts = [
      panel(11 + 10 * at, [x, y, 550, 250], "F0FDF4"),
      picture(12 + 10 * at, [x + inset, y + inset, width, 110]),
      text(13 + 10 * at, [x + 20, y + 150, 500, 30], ["Fast", "Cheap", "Clear", "Green"][at]!, { px: 24 }),
    ];
    return isGrouped ? [group(10 + 10 * at, [x, y, 550, 250], ...parts)] : parts;
  });
  const { agent, snapshot } = await agentOn(buildDeck(deckOf([grid])));
  const card = { ...CARD, target: { slide: 0 }, offset: undefined, fill: undefined, paragraphs: words("New") };
  const placed = withOpenPlace([card], { slides: snapshot().slides, templateOf: () => Object({}) });
  await agent.call("apply_ops", { ops: placed.map((op) => ({ ...op, target: { ...Object(op.target), ...target } })) });
  const [page] = snapshot().slides;
  const pictures = collectNodeInfos(page!).filter(({ type }) => type === "picture");
  expect(pictures).toHaveLength(5);
  expect(pictures[0]!.w).toBeLessThan(370);
  for (const info of pictures) expect(stretchOf(info, page!)).toBeCloseTo(width / 110, 1);
});

test.each([
  ["as wide as its text", [0, 360, 184]],
  ["narrower than its text", [0, 200, 184]],
])("what stands for a missing photo, and the others, begin where their names do: %s", async (_, [inset, w, h]) => {
  const columns = [0, 1, 2].flatMap((at) => {
    const x = 90 + 380 * at;
    const photo = [x + inset!, 154, w!, h!] as const;
    return [
      at < 2 ? picture(10 + 10 * at, [...photo]) : text(30, [...photo], "No photo yet", { fill: "F4F1EA" }),
      text(11 + 10 * at, [x, 447, 360, 48], ["Ada", "Bo", "Cy"][at]!, { px: 24 }),
    ];
  });
  const { agent, snapshot } = await agentOn(buildDeck(deckOf([columns])));
  await agent.call("apply_ops", {
    ops: [20, 21].map((id) => ({ op: "deleteElement", target: { ...target, el: `e_${id}` } })),
  });
  const boxOf = (id: number) => collectNodeInfos(snapshot().slides[0]!).find((info) => info.id === `e_${id}`)!;
  for (const id of [10, 30]) {
    expect(boxOf(id).x).toBeCloseTo(boxOf(id + 1).x, 0);
    expect([boxOf(id).w, boxOf(id).h].map(Math.round)).toEqual([w, h]);
  }
});
