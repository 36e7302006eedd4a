import { expect, it } from "vitest";
import { mapScriptOps } from "./index.ts";
import { apply, EL, openSampleDeck } from "./testing/sample-deck.ts";

it("turns an edit script into ops in EMU, top-level boxes first", async () => {
  const opened = await openSampleDeck();
  const frame = { x: 100, y: 0, w: 0.5, h: 0, rotation: 30 };
  const ops = mapScriptOps(opened, {
    slideIndex: 0,
    fitWidthPx: 960,
    boxes: [
      { id: EL.child, groupId: EL.group, ...frame },
      { id: EL.text, ...frame },
    ],
    edits: [
      { id: EL.child, groupId: EL.group, kind: "style", style: { fontSize: 18, bold: true, align: "center" } },
      { id: EL.text, kind: "style", style: {} },
      { id: EL.text, kind: "stroke", stroke: { color: "#000000", widthPt: 1.5 } },
    ],
  });
  const box = { x: 1270000, y: 0, cx: 6350, cy: 0 };
  const text = { target: { slide: 0, el: EL.text } };
  const child = { target: { slide: 0, el: EL.child }, group: EL.group };
  expect(ops).toStrictEqual([
    { op: "setTransform", ...text, box, rotDeg: 30 },
    { op: "setTransform", ...child, absBox: box, rotDeg: 30 },
    { op: "setFont", ...child, font: { bold: true, fontSizePt: 18 }, keepsSteps: true },
    { op: "setParagraphFormat", ...child, format: { align: "center" } },
    { op: "setStroke", ...text, stroke: { color: "#000000", widthEmu: 19050 } },
  ]);
  expect(apply(opened, ...ops)).toHaveLength(5);
});
