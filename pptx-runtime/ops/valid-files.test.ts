/**
 * Checks that the saved file is valid for strict readers, whatever ops were sent, and whichever program has written the
 * deck.
 */
import { expect, test } from "vitest";
import { CONTENT_TYPES_PATH } from "../../ooxml/index.ts";
import { isPlainRecord } from "../../shared/index.ts";
import { buildZip, copySlide, openPptx, savePptx } from "../file/index.ts";
import { buildDeck, packageProblems, pictureXml, TINY_PNG } from "../testing/index.ts";
import { forkOpenedForOps, OP_NAMES, runTxn } from "./index.ts";
import { applyOps } from "./testing/apply-ops.ts";
import { exampleOp } from "./testing/op-examples.ts";
import { EL, on, openSampleDeck, refusalOf } from "./testing/sample-deck.ts";

test("a pasted part gets another name when its own is taken in another letter case", async () => {
  const withImage = (name: string) =>
    buildDeck({
      slides: [{ shapes: pictureXml("rId2"), rels: [{ id: "rId2", type: "image", target: `../media/${name}` }] }],
      parts: { [`ppt/media/${name}`]: TINY_PNG },
    });
  const bundle = copySlide(await openPptx(withImage("image1.png")), 0);
  const { reopened } = await applyOps(withImage("image1.PNG"), { op: "pasteSlide", afterIndex: 0, bundle });
  expect(reopened.archive.pathsMatching(/media/)).toEqual(["ppt/media/image1.PNG", "ppt/media/image2.png"]);
});

test("a deck with a separate content type for each relationships part is still valid after parts were added or removed", async () => {
  const opened = await openSampleDeck();
  const { archive } = opened;
  const oneByOne = (_: string, type: string) =>
    archive
      .pathsMatching(/\.rels$/)
      .map((path) => `<Override PartName="/${path}" ${type}/>`)
      .join("");
  const types = archive.readText(CONTENT_TYPES_PATH)!.replace(/<Default Extension="rels" (.*?)\/>/, oneByOne);
  archive.writeText(CONTENT_TYPES_PATH, types);
  const file = await savePptx(opened);
  expect(await packageProblems(file)).toEqual([]);
  for (const name of ["deleteSlide", "duplicateSlide", "pasteSlide", "addChart", "createTemplateFamily"] as const)
    await applyOps(file, await exampleOp(name, opened));
});

const offset = { x: 0, y: 0, cx: 9525, cy: 9525 };
const textBox = (format: object, run: object = {}) => ({
  op: "addElement",
  target: { slide: 0 },
  kind: "textbox",
  offset,
  paragraphs: [{ runs: [{ text: "x", ...run }], ...format }],
});

test.each([
  [on(EL.shape, "setShapeGeometry", { prst: "oval" }), 'prst "oval" is not a preset geometry name (rect, '],
  [on(EL.shape, "setTransform", { box: { ...offset, cx: 1e14 } }), "box.cx is 100000000000000, more than the file"],
  [on(EL.shape, "setEffects", { effects: { shadow: { color: "#000000", kxDeg: 90 } } }), "shadow.kxDeg is not valid"],
  [textBox({ marL: -1 }), "paragraphs[0].marL is not valid"],
  [textBox({ bullet: { type: "number", numType: "decimal" } }), "arabicPeriod"],
  [textBox({}, { underline: true, underlineStyle: "double" }), "underlineStyle is not valid"],
  [{ op: "addTable", target: { slide: 0 }, offset, rows: 1e5, cols: 1e5 }, "must not exceed 10000 cells"],
])("a value that the format forbids is refused (%#)", async (op, message) => {
  expect(refusalOf(await openSampleDeck(), op)).toContain(message);
});

/** A copy for each number in `value`, with that number replaced. */
function eachNumberAs(number: number, value: unknown): unknown[] {
  if (typeof value === "number") return [number];
  if (Array.isArray(value))
    return value.flatMap((item, at) => eachNumberAs(number, item).map((changed) => value.with(at, changed)));
  if (!isPlainRecord(value)) return [];
  return Object.entries(value).flatMap(([key, field]) =>
    eachNumberAs(number, field).map((changed) => ({ ...value, [key]: changed })),
  );
}

const sides = { l: 1, t: 1, r: 1, b: 1 };
const stops = [0, 1].map((pos) => ({ pos, color: "#112233" }));
const shadow = { color: "#000000", blurRad: 1, dist: 1, dirDeg: 1, sx: 2, sy: 2, kxDeg: 1, kyDeg: 1 };
const spacing = { lineSpacingPct: 90, spaceBeforePt: 1, spaceAfterPt: 1 };

/** These ops have the numbers that the examples don't have. */
const RARER_OPS = [
  on(EL.shape, "setTransform", { box: offset, rotDeg: 1 }),
  on(EL.shape, "setFill", { fill: { stops, path: "circle", fillTo: sides } }),
  on(EL.shape, "setStroke", { stroke: { color: "#112233", widthEmu: 1, gradient: { stops, angleDeg: 1 } } }),
  on(EL.shape, "setEffects", { effects: { shadow, softEdge: 1, reflection: { blurRad: 1, startA: 1, endPos: 1 } } }),
  on(EL.text, "setTextBodyProps", { props: { insets: sides } }),
  on(EL.text, "setParagraphFormat", { format: { bullet: "char", bulletHangEmu: 1, bulletSizePct: 90, ...spacing } }),
  textBox(
    { marL: 1, indent: 1, bullet: { type: "number", startAt: 2 } },
    { baseline: 1, letterSpacing: 1, kern: 1, shadow, outline: { color: "#000000", widthEmu: 1 } },
  ),
];

test.each([1e21, -1e14])("no op writes the number %d, or one computed from it, into an attribute", async (number) => {
  const sample = await openSampleDeck();
  const examples = [...(await Promise.all(OP_NAMES.map((name) => exampleOp(name, sample)))), ...RARER_OPS];
  expect(RARER_OPS.map((op) => refusalOf(sample, op)).filter(Boolean)).toEqual([]);
  const written = examples
    .flatMap((example) => eachNumberAs(number, example))
    .flatMap((op) => {
      const ops = [op];
      const opened = forkOpenedForOps(sample, ops);
      if (!runTxn(opened, { ops, detached: true }).applied) return [];
      const parts = buildZip(opened).filter(({ path, bytes }) => bytes !== sample.archive.readBytes(path));
      return parts.flatMap(({ bytes }) => {
        const found = /\w+="(?:val )?(?:-?\d{11,}|-?[\d.]+e\+\d+)"/.exec(Buffer.from(bytes).toString());
        return found ? [`${found[0]} by ${JSON.stringify(op)}`] : [];
      });
    });
  expect(written).toEqual([]);
});
