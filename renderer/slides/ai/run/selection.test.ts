import { expect, test } from "vitest";
import { group, pageOf, panel, text } from "../../../../pptx-runtime/analysis/testing/pages.ts";
import { allNodes, editor, elementTextSummary } from "../../editor/index.ts";
import { describeSelection, selectionIn } from "./selection.ts";

/** Cards with a heading and two grounded lines. */
const cards = ["Now", "Then"].flatMap((name, at) => [
  panel(10 + 10 * at, [60 + 600 * at, 150, 500, 300], "F0FDF4"),
  text(11 + 10 * at, [80 + 600 * at, 160, 460, 40], name, { px: 30 }),
  text(12 + 10 * at, [80 + 600 * at, 220, 460, 60], `${name}: by hand`, { fill: "DDEEFF" }),
  text(13 + 10 * at, [80 + 600 * at, 300, 460, 60], `${name}: on paper`, { fill: "DDEEFF" }),
  text(14 + 10 * at, [80 + 600 * at, 380, 460, 60], `${name}: in months`, { fill: "DDEEFF" }),
]);
const source = group(
  40,
  [60, 600, 500, 40],
  text(41, [60, 600, 200, 40], "Source"),
  text(42, [300, 600, 200, 40], "2026"),
);

test.each([
  ["a heading on a card", ["Now"], [/"Now", the text of the card/, /entry 1 of 2 in a row: .*"Now".*"Now: in months"/]],
  [
    "a line of a list on a card",
    ["Then: on paper"],
    [/entry 2 of 3 in a column: \S+ "Then: on paper"$/m, /entry 2 of 2 in a row/],
  ],
  ["a member of a group", ["2026"], [/"2026", in the group/]],
  ["several elements", ["Now", "Source"], [/"Now"/, /"Source"/]],
])("the model is told what %s belongs to", async (_what, words, told) => {
  const slides = [await pageOf([...cards, source])];
  const nodes = allNodes(slides[0]?.nodes ?? []).filter((node) => words.includes(elementTextSummary(node)));
  const state = { ...editor.getState(), slides, selectedIds: nodes.map(({ sourceId }) => sourceId) };
  const description = describeSelection(selectionIn(state), slides).join("\n");
  for (const part of told) expect(description).toMatch(part);
});
