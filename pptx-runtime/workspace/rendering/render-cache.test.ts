import { expect, test } from "vitest";
import { collidingToolIds, projectedNodeId } from "../../analysis/index.ts";
import type { RenderNode } from "../../render/index.ts";
import { RenderCache, type WorkspaceRenderSlide } from "./render-cache.ts";

const SLIDE: WorkspaceRenderSlide = {
  widthPx: 1,
  heightPx: 1,
  scale: 1,
  background: { kind: "none" },
  nodes: [],
  slideId: "页",
};
const SLIDE_BYTES = Buffer.byteLength(JSON.stringify(SLIDE));

/** Each read is written as "width:index". */
test.each([
  { what: "a repeated read", room: 9, reads: "1:0 1:0", rendered: "1:0", widths: 1 },
  {
    what: "the slide used longest ago goes",
    room: 2,
    reads: "1:0 1:1 1:0 1:2 1:0 1:1",
    rendered: "1:0 1:1 1:2 1:1",
    widths: 1,
  },
  { what: "a fourth width", room: 9, reads: "1:0 2:0 3:0 1:0 4:0 1:0 2:0", rendered: "1:0 2:0 3:0 4:0 2:0", widths: 3 },
  { what: "a width goes with its last slide", room: 2, reads: "1:0 2:0 2:1", rendered: "1:0 2:0 2:1", widths: 1 },
  { what: "a slide beyond the budget", room: 0.5, reads: "1:0 1:0", rendered: "1:0 1:0", widths: 0 },
])("$what", ({ room, reads, rendered, widths }) => {
  const cache = new RenderCache({ maxRenderCacheBytes: room * SLIDE_BYTES, maxRenderCacheWidths: 3 });
  const renders: string[] = [];
  for (const read of reads.split(" ")) {
    const [width, index] = read.split(":").map(Number);
    cache.slide(width!, index!, () => {
      renders.push(read);
      return SLIDE;
    });
  }
  const usage = cache.usage();
  expect([renders.join(" "), usage.renderCacheWidths]).toEqual([rendered, widths]);
  expect(usage.renderCacheBytes).toBe(usage.renderCacheEntries * SLIDE_BYTES);
});

test("slides that only change their places in the deck aren't rendered again", () => {
  const cache = new RenderCache({ maxRenderCacheBytes: 9 * SLIDE_BYTES, maxRenderCacheWidths: 3 });
  const shared = {};
  const models = [{}, {}];
  let renders = 0;
  const read = (index: number, at: number) =>
    cache.slide(1, at, () => ({ ...SLIDE, scale: ++renders }), { model: models[index]!, slideNo: undefined, shared });
  const before = [read(0, 0), read(1, 1)];
  cache.invalidate({ fullSync: true });
  read(0, 1);
  cache.invalidate({ fullSync: true });
  expect([read(0, 0), read(1, 1)]).toEqual(before);
});

test("the size of a picture is counted once, as long as any slide shows it", () => {
  const dataUrl = "x".repeat(10_000);
  const cache = new RenderCache({ maxRenderCacheBytes: 25_000, maxRenderCacheWidths: 3 });
  const indices = Array.from({ length: 60 }, (_, index) => index);
  for (const index of indices) {
    cache.slide(1, index, () => ({ ...SLIDE, background: { kind: "image", mode: "stretch", dataUrl } }));
  }
  expect(cache.usage().renderCacheEntries).toBe(60);

  cache.invalidate({ slideIndices: indices.slice(1) });
  expect(cache.usage().renderCacheBytes).toBeGreaterThan(dataUrl.length);
  cache.invalidate({ slideIndices: [0] });
  expect(cache.usage().renderCacheBytes).toBe(0);
});

test("a node gets its shortest id that no other node has", () => {
  const box = { x: 0, y: 0, w: 0, h: 0, rotationDeg: 0, flipH: false, flipV: false, centerX: 0, centerY: 0 };
  const node = (sourceId: string, durableId: string, ...durableAliases: string[]): RenderNode => ({
    type: "group",
    id: sourceId,
    box,
    children: [],
    sourceId,
    durableId,
    durableAliases,
  });
  const nodes = [node("a", "e_aaaaaaaa", "e_2"), node("b", "e_bbbbbbbb", "e_3"), node("c", "e_3")];
  const collided = collidingToolIds(nodes);
  expect(nodes.map((each) => projectedNodeId(each, collided))).toEqual(["e_2", "e_bbbbbbbb", "c"]);
});
