/** Rows in which one entry isn't like the others. */
import { expect, test } from "vitest";
import { collectNodeInfos, type NodeInfo } from "../../analysis/index.ts";
import { group, panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

async function edited(shapes: readonly string[], ...ops: object[]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [shapes.join("")] }));
  await agent.call("apply_ops", { ops: ops.map((op) => ({ target: { slide: "s_1" }, ...op })) });
  return collectNodeInfos(snapshot().slides[0]!);
}

const remove = (id: number) => ({ op: "deleteElement", target: { slide: "s_1", el: `e_${id}` } });
const add = (x: number, y: number, cx: number, cy: number, ...lines: string[]) => ({
  op: "addElement",
  kind: "rect",
  offset: { x, y, cx, cy },
  paragraphs: lines.map((line) => ({ runs: [{ text: line }] })),
});

/** Plans with prices. The second one is raised, and has a badge at its upper edge. */
const plans = (count: number, isGrouped: boolean) =>
  ["Basic", "Team", "Firm", "World"].slice(0, count).map((name, at) => {
    const [x, top, h] = [60 + 300 * at, at === 1 ? 180 : 200, at === 1 ? 340 : 300];
    const parts = [
      panel(11 + 10 * at, [x, top, 260, h], "F1F5F9"),
      text(12 + 10 * at, [x + 20, 230, 220, 30], name, { px: 24 }),
      text(13 + 10 * at, [x + 20, 280, 220, 40], `${at + 3} €`, { px: 32 }),
      ...(at === 1 ? [text(14 + 10 * at, [x + 180, top - 14, 70, 28], "Best", { px: 14, fill: "F97316" })] : []),
    ];
    const whole = at === 1 ? top - 14 : top;
    return isGrouped ? group(10 + 10 * at, [x, whole, 260, h + top - whole], ...parts) : parts.join("");
  });

test.each([
  ["a plan before it is deleted", false, 4, [remove(11), remove(12), remove(13)]],
  ["a grouped plan before it is deleted", true, 4, [remove(10)]],
  ["a plan is added", false, 4, [add(960, 200, 260, 300, "Galaxy", "9 €")]],
  ["a plan is added to groups", true, 3, [add(960, 200, 260, 300, "World", "9 €")]],
])("a badge stays with its raised card when %s", async (_, isGrouped, count, ops) => {
  const infos = await edited(plans(count, isGrouped), ...ops);
  const [badge, name] = ["Best", "Team"].map((words) => infos.find((info) => info.text === words)!) as [
    NodeInfo,
    NodeInfo,
  ];
  const card = infos.find(({ fill, h }) => fill === "#F1F5F9" && Math.round(h) === 340)!;
  expect([badge.x > card.x, badge.x + badge.w < card.x + card.w, badge.y, card.y]).toEqual([true, true, 166, 180]);
  expect(Math.abs(name.x + name.w / 2 - card.x - card.w / 2)).toBeLessThan(2);
  expect(infos.filter(({ text }) => text === "Best")).toHaveLength(1);
});

test.each([
  [false, [remove(21), remove(22), remove(23)]],
  [true, [remove(20)]],
])("a badge goes with its card (in groups: %s)", async (isGrouped, ops) => {
  const infos = await edited(plans(4, isGrouped), ...ops);
  expect(infos.filter((info) => info.text).map((info) => info.text)).toEqual([
    "Basic",
    "3 €",
    "Firm",
    "5 €",
    "World",
    "6 €",
  ]);
});

/** What is added up, and a total that may be larger. */
const sum = (total: readonly [number, number, number, number]) => [
  ...["Rent", "Wages", "Fuel"].flatMap((name, at) => [
    text(10 + at, [60 + 290 * at, 260, 220, 120], name, { fill: "DBEAFE", px: 24 }),
    text(20 + at, [290 + 290 * at, 300, 50, 40], at === 2 ? "=" : "+", { px: 32 }),
  ]),
  text(13, [...total], "Total", { fill: "1E3A8A", color: "FFFFFF", px: 28 }),
];

test.each([
  ["a summand is deleted", [930, 260, 220, 120], [remove(11)], ["Rent", "+", "Fuel", "=", "Total"]],
  ["one is drawn behind the total", [930, 260, 220, 120], [add(1220, 260, 220, 120, "Tax")], undefined],
  ["one is drawn behind a larger total", [930, 240, 280, 160], [add(1230, 260, 220, 120, "Tax")], undefined],
] as const)("a sum ends with its total after %s", async (_, total, ops, expected) => {
  const infos = await edited(sum(total), ...ops);
  const read = infos.filter((info) => info.text).sort((a, b) => a.x - b.x);
  expect(read.map((info) => info.text)).toEqual(
    expected ?? ["Rent", "+", "Wages", "+", "Fuel", "+", "Tax", "=", "Total"],
  );
  expect(read.every((info, at) => at === 0 || info.x + 1 >= read[at - 1]!.x + read[at - 1]!.w)).toBe(true);
  expect(read.at(-1)!.x + read.at(-1)!.w).toBeLessThanOrEqual(1240);
  expect(infos.filter(({ fill }) => fill === "#1E3A8A")).toHaveLength(1);
});
