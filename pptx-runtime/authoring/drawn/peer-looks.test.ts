import { expect, test } from "vitest";
import { type Look, pageOf, text } from "../../analysis/testing/pages.ts";
import { likePeers } from "./peer-looks.ts";
import { paragraphsOf, runsOf } from "./sent-texts.ts";

const HEADING: Look = { px: 28, color: "FFFFFF" };
const DETAIL: Look = { px: 18, color: "C7D2E8" };
const rows = [0, 1, 2].flatMap((row) => [
  text(2 + 2 * row, [180, 160 + 140 * row, 500, 40], "Ready at once", HEADING),
  text(3 + 2 * row, [180, 206 + 140 * row, 500, 40], "Installed in two days", DETAIL),
]);
const newHeading = text(8, [180, 580, 500, 40], "Remote service", HEADING);

test.each([
  ["in the column's rhythm", 626, {}, DETAIL],
  ["in the details' colour", 634, { color: "#C7D2E8" }, DETAIL],
  ["in the details' size", 634, { fontSize: 18 }, DETAIL],
  ["in the headings' size, though in the details' rhythm", 626, { fontSize: 28 }, HEADING],
])("a text below a new heading looks like those that it resembles: %s", async (_, y, look, { px, color }) => {
  const page = await pageOf([...rows, newHeading]);
  const paragraphs = [{ runs: [{ text: "Day and night", ...look }] }];
  const op = { op: "addElement", kind: "textbox", offset: { x: 180, y, cx: 500, cy: 40 }, paragraphs };
  const [run] = paragraphsOf(likePeers(op, page, [])).flatMap(runsOf);
  expect(run).toMatchObject({ fontSize: px, color: `#${color}` });
});
