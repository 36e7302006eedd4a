import { expect, it } from "vitest";
import { savePptx } from "../../file/index.ts";
import { TINY_PNG } from "../../testing/index.ts";
import { applyOps } from "../testing/apply-ops.ts";
import { unsavedLooks } from "../testing/edit-promises.ts";
import { EL, on, openSampleDeck } from "../testing/sample-deck.ts";

const target = { slide: 0 };
const offset = { x: 0, y: 0, cx: 3000000, cy: 1000000 };
const stroke = { color: "#C00000", widthEmu: 38100 };
const twoFonts = { paragraphs: [{ runs: [{ text: "Sales", fontFamily: "Arial", eaFont: "宋体" }] }] };
const blankLines = { paragraphs: [{ runs: [] }, { runs: [{ text: "\n" }] }] };
const inGroup = { group: EL.group };

it.each<[string, ...object[]]>([
  ["a new text box", { op: "addElement", target, offset, kind: "textbox", paragraphs: [{ runs: [{ text: "a" }] }] }],
  ["a font on blank lines", on(EL.text, "setText", blankLines), on(EL.text, "setFont", { font: { fontSizePt: 40 } })],
  [
    "a table's East Asian font",
    on(EL.table, "setFont", { font: { eaFont: "宋体" } }),
    { op: "findReplace", find: "a", replace: "甲" },
  ],
  [
    "text replaced by another script",
    on(EL.text, "setText", twoFonts),
    on(EL.child, "setText", { ...twoFonts, ...inGroup }),
    { op: "findReplace", find: "Sales", replace: "销售" },
  ],
  [
    "an arrow that is drawn again",
    on(EL.connector, "setStroke", { stroke: null }),
    on(EL.connector, "setStroke", { stroke }),
  ],
  [
    "a tiled background",
    { op: "setBackground", target, kind: "image", source: { bytes: TINY_PNG, ext: "png" }, tile: true },
  ],
])("%s is shown as it is saved", async (_, ...ops) => {
  const { opened, reopened } = await applyOps(await savePptx(await openSampleDeck()), ...ops);
  expect(unsavedLooks(opened, reopened)).toEqual([]);
});
