import { expect, test } from "vitest";
import type { OpRecord } from "../ops/index.ts";
import { normalizeOpFields } from "./op-fields.ts";
import { ignoredOpFields } from "./op-paragraphs.ts";
import { normalizeOpUnits } from "./op-units.ts";

/** A pixel is 12,700 EMU here, which is one point. */
const CANVAS = { w: 960, h: 540, factor: 12_700 };
const emu = (px: number) => px * CANVAS.factor;
const saying = (run: object, paragraph: object = {}) => [{ runs: [{ text: "a", ...run }], ...paragraph }];

test.each<[string, object, object, number]>([
  ["setFont", { size: 24, bold: true }, { font: { fontSizePt: 24, bold: true }, keepsSteps: true }, 2],
  ["setChart", { patch: { chartType: "columnClustered" } }, { patch: { kind: "bar" } }, 2],
  ["addChart", { kind: "areaChart" }, { kind: "area" }, 1],
  ["setFill", { params: { color: "#112233" }, unit: "px" }, { fill: "#112233" }, 2],
  ["setStroke", { color: "#112233", width: 2 }, { stroke: { color: "#112233", widthEmu: emu(2) } }, 1],
  [
    "setTransform",
    { offset: { x: 1, y: 2, w: 3, h: 4 } },
    { box: { x: emu(1), y: emu(2), cx: emu(3), cy: emu(4) } },
    3,
  ],
  [
    "setParagraphFormat",
    { align: "right", format: { bullet: "none" } },
    { format: { bullet: "none", align: "right" } },
    1,
  ],
  [
    "setTableCell",
    { column: 2, colu: 2, rows: 2, target: { slides: 1 } },
    { col: 2, rows: 2, target: { slide: 1 } },
    3,
  ],
  [
    "setText",
    { paragraph: saying({ text: "a\\nb", fontSizePt: 18 }) },
    { paragraphs: saying({ text: "a\nb", fontSize: 18 }) },
    2,
  ],
  ["setText", { paragraphs: saying({}, { lineHeight: 120 }) }, { paragraphs: saying({}, { lineSpacingPct: 120 }) }, 0],
  [
    "addElement",
    { stroke: null, bodyPr: { insetsEmu: { l: 25_400 } } },
    { bodyPr: { insetsEmu: { l: 25_400, t: 45_720, r: 91_440, b: 45_720 } } },
    2,
  ],
  [
    "setChart",
    { patch: { pointColors: [["#112233", null]] } },
    { patch: { pointColors: { 0: { 0: "#112233", 1: null } } } },
    1,
  ],
  [
    "setTextBodyProps",
    { insets: { t: 3 }, bodyPr: { wrap: true } },
    { props: { wrap: true, insets: { t: emu(3) } } },
    2,
  ],
  [
    "addTable",
    {
      colWidths: [5],
      rowHeights: [6],
      style: { border: { width: 1 } },
      cells: [[saying({ size: 9 }, { spaceAfterPt: 4 })]],
    },
    {
      colWidths: [emu(5)],
      rowHeights: [emu(6)],
      style: { border: { width: emu(1) } },
      cells: [[saying({ fontSize: 9 }, { spaceAfter: 4 })]],
    },
    1,
  ],
  ["setTableRowHeight", { row: 1, h: 30 }, { row: 1, hEmu: emu(30) }, 0],
  ["setTableStyle", { edit: { borderWidth: 2 } }, { edit: { borderWidthEmu: emu(2) } }, 0],
  [
    "setEffects",
    { effects: { shadow: { dist: 3, dirDeg: 45 } } },
    { effects: { shadow: { dist: emu(3), dirDeg: 45 } } },
    0,
  ],
  ["setConnectorEndpoints", { p1: { x: 1920, y: -1080 } }, { p1: { x: emu(1920), y: emu(-1080) } }, 0],
  ["setSlideSize", { cx: 1280, cy: 720 }, { cx: 12_192_000, cy: 6_858_000 }, 0],
])("%s %j is mended and converted", (op, sent, expected, hintCount) => {
  const ops = [{ op, ...sent }];
  const untouched = structuredClone(ops);
  const hints: string[] = [];
  expect(normalizeOpUnits(normalizeOpFields(ops, hints), undefined, CANVAS, hints)).toEqual([{ op, ...expected }]);
  expect([hints.length, ops]).toEqual([hintCount, untouched]);
});

test("a font size in pixels follows the deck's scale", () => {
  const ops = [
    { op: "setFont", font: { fontSize: 24 } },
    { op: "setText", paragraphs: saying({ fontSize: 32 }) },
  ];
  expect(normalizeOpUnits(ops, "px", { ...CANVAS, factor: 9525 })).toMatchObject([
    { font: { fontSizePt: 18 } },
    { paragraphs: saying({ fontSize: 24 }) },
  ]);
});

test.each<[OpRecord, string]>([
  [{ op: "setFill", unit: "emu" }, "there is no emu on this surface"],
  [{ op: "setTransform", box: { x: 1921 } }, "(canvas 960×540); this value looks like EMU"],
  [{ op: "setTransform", box: { cy: 1081 } }, "looks like EMU"],
  [{ op: "setStroke", stroke: { widthEmu: 1 } }, "widthEmu is EMU; this surface is px — pass width instead"],
  [{ op: "setFont", size: 1, font: { fontSizePt: 2 } }, "ops[0].size: ambiguous with another font size"],
  [{ op: "setText", paragraphs: saying({ fontSize: 1, fontSizePt: 2 }) }, "pass exactly one"],
  [{ op: "setText", paragraphs: saying({}, { lineHeight: 1, lineSpacingPct: 2 }) }, "Conflicting paragraph fields"],
  [{ op: "setTableCell", column: 1, colu: 2 }, "both mean ops[0].col with different values"],
  [{ op: "setFill", fill: "a", params: { fill: "b" } }, "ops[0].params.fill: ambiguous"],
  [{ op: "addElement", bodyPr: { insets: { l: "4" } } }, 'bodyPr.insets.l must be a finite px number; received "4"'],
  [{ op: "setSlideSize", cx: 0 }, "cx must be a positive px value"],
])("%j is refused", (op, complaint) => {
  expect(() => normalizeOpUnits([op], undefined, CANVAS)).toThrow(complaint);
});

test("fields that the engine would pass over are reported", () => {
  expect(ignoredOpFields([{ op: "setText", paragraphs: saying({ href: "x" }, { rtl: true }) }])).toEqual([
    "ops[0].paragraphs[0].rtl is not a field here and was ignored",
    "ops[0].paragraphs[0].runs[0].href is not a field here and was ignored — did you mean link?",
  ]);
});
