import { expect, test } from "vitest";
import type { CanonicalOp } from "../../../pptx-runtime/contract/index.ts";
import { editor, installSlidesAdapter } from "../editor/index.ts";
import { planMove, transact } from "./slide-list.ts";

test("moving any selection to any place results in the planned order", () => {
  const deck = [0, 1, 2, 3, 4];
  for (let chosen = 1; chosen < 2 ** deck.length; chosen++) {
    const moved = deck.filter((index) => chosen & (1 << index));
    for (let before = 0; before <= deck.length; before++) {
      const { order, ops } = planMove(deck.length, [], moved, { before, sectionId: undefined });
      const result = [...deck];
      for (const op of ops)
        if (op.op === "moveSlide") result.splice(op.to, 0, ...result.splice(Number(op.target.slide), 1));
      const others = (slides: number[]) => slides.filter((index) => !moved.includes(index));
      expect(result).toEqual([...others(deck.slice(0, before)), ...moved, ...others(deck.slice(before))]);
      expect(order).toEqual(result);
    }
  }
});

test("if a move needs several transactions, each refers to the slides in their present order", async () => {
  let deck = Array.from({ length: 150 }, (_, index) => `s_${index}`);
  let named: readonly string[] = [];
  const slidesApi = {
    onSlidesSent() {},
    async applyTxn({ ops }: { ops: readonly CanonicalOp[] }) {
      expect(named).toEqual(deck);
      for (const op of ops)
        if (op.op === "moveSlide")
          deck = deck.toSpliced(Number(op.target.slide), 1).toSpliced(op.to, 0, deck[Number(op.target.slide)] ?? "");
      return { applied: true, records: [] };
    },
  };
  const slidesRuntime = { showSlides: (ids: readonly string[]) => (named = ids) };
  installSlidesAdapter({ slidesApi, slidesRuntime } as never);
  editor.setState({ slides: deck.map((slideId) => ({ slideId })) as never });
  const moved = Array.from({ length: 120 }, (_, index) => index);
  const { order, ops } = planMove(150, [], moved, { before: 150, sectionId: undefined });
  await transact(ops);
  expect(deck).toEqual(order.map((index) => `s_${index}`));
});

const SECTIONS = [
  { id: "a", name: "开场", slideIndices: [0, 1] },
  { id: "b", name: "正文", slideIndices: [2, 3, 4] },
];

test.each([
  [
    "to the end of a section",
    [4],
    2,
    "a",
    [
      [0, 1, 2],
      [3, 4],
    ],
    2,
  ],
  ["to the start of the next", [0], 2, "b", [[0], [1, 2, 3, 4]], 2],
  [
    "over the heading alone",
    [2],
    2,
    "a",
    [
      [0, 1, 2],
      [3, 4],
    ],
    1,
  ],
  ["out of a section, which stays", [0, 1], 5, "b", [[], [0, 1, 2, 3, 4]], 3],
  [
    "onto themselves",
    [2, 3],
    3,
    "b",
    [
      [0, 1],
      [2, 3, 4],
    ],
    0,
  ],
])("slides dropped %s", (_, moved, before, sectionId, members, opCount) => {
  const { sections, ops } = planMove(5, SECTIONS, moved, { before, sectionId });
  expect(sections.map(({ slideIndices }) => slideIndices)).toEqual(members);
  expect(ops).toHaveLength(opCount);
});
