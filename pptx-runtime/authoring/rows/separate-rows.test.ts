import { expect, test } from "vitest";
import { pageOf, panel, text } from "../../analysis/testing/pages.ts";
import { rowChanges } from "./changes.ts";

test("a figure that is added beside a column of chapters leaves these where they are", async () => {
  const chapters = ["Market", "Service", "Team", "Price", "Plan"].map((name, at) =>
    text(3 + at, [0, 147 + at * 74.6, 200, 59], name, { px: 20, ...(at === 0 && { fill: "C98B5A" }) }),
  );
  const figures = ["1,650", "14%", "92%"].flatMap((figure, at) => [
    text(11 + 2 * at, [920, 147 + at * 153, 307, 67], figure, { px: 42 }),
    text(12 + 2 * at, [920, 213 + at * 153, 307, 40], "beds a year", { px: 18 }),
  ]);
  const page = await pageOf([panel(2, [0, 0, 200, 720], "5B4636"), ...chapters, ...figures]);
  const added = {
    op: "addElement",
    target: { slide: 0 },
    kind: "textbox",
    offset: { x: 920, y: 606, cx: 307, cy: 107 },
    paragraphs: ["35%", "own share"].map((line) => ({ runs: [{ text: line }] })),
  };
  const { ops, shaping } = rowChanges([added], page, { x: 240, y: 120, w: 1000, h: 560 });
  expect(ops.has(added)).toBe(true);
  const moved = shaping.map(({ target }) => (target as { el: string }).el);
  expect(moved.filter((el) => /^e_[2-7]$/.test(el))).toEqual([]);
});
