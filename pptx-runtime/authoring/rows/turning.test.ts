import { expect, test } from "vitest";
import { collectNodeInfos, type NodeInfo, nodeIndex } from "../../analysis/index.ts";
import { panel, text } from "../../analysis/testing/pages.ts";
import { agentOn } from "../../mcp/testing/test-server.ts";
import { buildDeck } from "../../testing/index.ts";

const STEPS = ["1. Ask", "2. Plan", "3. Build", "4. Test", "5. Ship", "6. Learn"];
const [W, H, COLUMNS] = [300, 100, 3];

/** Steps in lines of three, of which the second runs backwards, with block arrows between them. */
function process(count: number): string {
  const corners = STEPS.map((_, at) => {
    const isBack = at >= COLUMNS;
    const column = isBack ? 2 * COLUMNS - 1 - at : at;
    return [80 + 400 * column, isBack ? 380 : 180] as const;
  });
  const shapes = corners.slice(0, count).map(([x, y], at) => {
    const step = text(10 + at, [x, y, W, H], STEPS[at]!, { fill: "DBEAFE", px: 20 });
    if (at === count - 1) return step;
    const [preset, box] =
      at === COLUMNS - 1
        ? (["downArrow", [x + 135, y + 120, 30, 60]] as const)
        : at < COLUMNS
          ? (["rightArrow", [x + 320, y + 35, 60, 30]] as const)
          : (["leftArrow", [x - 80, y + 35, 60, 30]] as const);
    return step + panel(30 + at, [...box], "F97316", { preset });
  });
  return shapes.join("");
}

const middle = ({ x, y, w, h }: NodeInfo) => [x + w / 2, y + h / 2] as const;
const ANGLES: Record<string, number> = { rightArrow: 0, downArrow: 90, leftArrow: 180 };

/** The words in the order of the arrows, each of which has to point from one step to the next. */
async function afterEdits(count: number, ...ops: object[]) {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [process(count)] }));
  await agent.call("apply_ops", { ops: ops.map((op) => ({ target: { slide: "s_1" }, ...op })) });
  const page = snapshot().slides[0]!;
  const infos = collectNodeInfos(page);
  const steps = infos.filter((info) => info.text).sort((a, b) => a.text.localeCompare(b.text));
  const arrows = infos.filter(({ fill }) => fill === "#F97316");
  const unlinked = steps.slice(1).filter((step, at) => {
    const [[x, y], [nextX, nextY]] = [middle(steps[at]!), middle(step)];
    return !arrows.some((arrow) => {
      const node = nodeIndex(page).get(arrow.id);
      const preset = node && "presetGeometry" in node ? String(node.presetGeometry) : "";
      const angle = ((ANGLES[preset] ?? 0) + arrow.rotation) % 360;
      const isBetween = Math.hypot(middle(arrow)[0] - (x + nextX) / 2, middle(arrow)[1] - (y + nextY) / 2) < 12;
      const way = Math.round((Math.atan2(nextY - y, nextX - x) * 180) / Math.PI);
      return isBetween && angle === (way + 360) % 360;
    });
  });
  return { steps: steps.map((step) => step.text), arrows: arrows.length, unlinked: unlinked.map((step) => step.text) };
}

const remove = (id: number) => ({ op: "deleteElement", target: { slide: "s_1", el: `e_${id}` } });
const add = (words: string, x: number, y: number) => ({
  op: "addElement",
  kind: "rect",
  offset: { x, y, cx: W, cy: H },
  paragraphs: [{ runs: [{ text: words }] }],
});

test.each([
  ["loses its second step", 6, [remove(11)], ["1. Ask", "2. Build", "3. Test", "4. Ship", "5. Learn"]],
  ["loses the step where it turns", 5, [remove(12)], ["1. Ask", "2. Plan", "3. Test", "4. Ship"]],
  ["gets a step in its second line", 5, [add("6. Learn", 80, 380)], STEPS],
  ["gets a step with the wrong number", 4, [add("2. Ship", 480, 380)], STEPS.slice(0, 5)],
  ["gets a step below a full line", 6, [add("7. Rest", 80, 580)], [...STEPS, "7. Rest"]],
])("the arrows still lead from step to step when a process that turns %s", async (_, count, ops, expected) => {
  expect(await afterEdits(count, ...ops)).toEqual({ steps: expected, arrows: expected.length - 1, unlinked: [] });
});

/** Two lines of steps from left to right, with a line back from the end of the first to the beginning of the second. */
function returning(): string {
  const corners = STEPS.map((_, at) => [80 + 400 * (at % COLUMNS), at < COLUMNS ? 180 : 380] as const);
  const back = panel(50, [230, 280, 800, 100], "64748B", { preset: "straightConnector1" })
    .replaceAll("p:sp>", "p:cxnSp>")
    .replaceAll("p:nvSpPr>", "p:nvCxnSpPr>")
    .replace("<p:cNvSpPr/>", '<p:cNvCxnSpPr><a:stCxn id="12" idx="2"/><a:endCxn id="13" idx="0"/></p:cNvCxnSpPr>')
    .replace("<a:xfrm", '<a:xfrm flipH="1"')
    .replace(
      /<a:solidFill>.*<\/a:solidFill>/,
      '<a:ln w="12700"><a:solidFill><a:srgbClr val="64748B"/></a:solidFill></a:ln>',
    );
  const steps = corners.map(([x, y], at) => {
    const arrow = panel(30 + at, [x + 320, y + 35, 60, 30], "F97316", { preset: "rightArrow" });
    return (
      text(10 + at, [x, y, W, H], STEPS[at]!, { fill: "DBEAFE", px: 20 }) + (at % COLUMNS < COLUMNS - 1 ? arrow : "")
    );
  });
  return steps.join("") + back;
}

test.each([
  ["added", [add("7. Rest", 80, 580)], 3],
  ["deleted", [remove(11)], 2],
] as const)("a line still leads from the end of a line to the next one after a step is %s", async (_, ops, last) => {
  const { agent, snapshot } = await agentOn(buildDeck({ slides: [returning()] }));
  await agent.call("apply_ops", { ops: ops.map((op) => ({ target: { slide: "s_1" }, ...op })) });
  const infos = collectNodeInfos(snapshot().slides[0]!);
  const steps = infos.filter((info) => info.text).sort((a, b) => a.text.localeCompare(b.text));
  const lineEnd = steps.findIndex((step, at) => steps[at + 1] && steps[at + 1]!.y > step.y + 1);
  const [from, to] = [steps[lineEnd]!, steps[lineEnd + 1]!];
  const back = infos.filter((info) => !info.text && info.fill !== "#F97316" && info.w > W);
  expect(lineEnd).toBe(last);
  expect(back.map(({ x, y, w, h }) => [x, y, x + w, y + h].map(Math.round))).toEqual([
    [to.x + to.w / 2, from.y + from.h, from.x + from.w / 2, to.y].map(Math.round),
  ]);
});
