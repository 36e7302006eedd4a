import { expect, test } from "vitest";
import { editRecords } from "./edit-records.ts";
import { reformatted, restyled, steppedSize } from "./formatting.ts";
import { type Paragraph, type Run, type RunLook, replaceRange } from "./paragraphs.ts";

const FACES = { fontFamily: "Arial", latinFace: "Arial", wideFace: "SimHei", kerning: true };
const PLAIN = { bold: false, italic: false, underline: false, strike: false, baseline: 0, link: null };
const look: RunLook = { ...FACES, ...PLAIN, fontSize: 18, color: "#112233" };
const run = (origin: number, text: string, field?: string): Run => ({ origin, text, field, look });
const [hello, world, page] = [run(11, "Hello "), run(12, "world"), run(21, "3", "slidenum")];
const first: Paragraph = { origin: 1, format: { align: "center" }, runs: [hello, world] };
const second: Paragraph = { origin: 2, format: {}, runs: [page] };

test("an edit only contains differences, and a moved run refers to its previous paragraph", () => {
  const runs = [{ ...world, ...restyled(world, { bold: true }) }, page];
  const format = reformatted(first.format, { bullet: "number" });
  expect(editRecords([{ ...first, format, runs }], [first, second])).toEqual([
    {
      srcPara: 0,
      bullet: "number",
      runs: [
        { text: "world", srcRun: 1, bold: true },
        { text: "3", srcRun: 0, srcPara: 1 },
      ],
    },
  ]);
});

test.each([
  ["added at the end", ["一", "二", "三", "新"], [0, 1, 2, 2]],
  ["added in the middle", ["一", "新", "二", "三"], [0, 0, 1, 2]],
  ["reworded", ["一", "改", "三"], [0, 1, 2]],
  ["reworded, with one below it", ["一", "改", "新", "三"], [0, 1, 1, 2]],
  ["removed", ["一", "三"], [0, 2]],
])("lines that were typed together are still identified after one was %s", (_, texts, sources) => {
  const lines = (all: readonly string[]) => all.map((text) => ({ origin: 4, format: {}, runs: [run(41, text)] }));
  expect(editRecords(lines(texts), lines(["一", "二", "三"])).map(({ srcPara }) => srcPara)).toEqual(sources);
});

test("Latin words in Chinese text can have their own font, until the whole text gets one", () => {
  const mixed = run(31, "质量 mass");
  const painted = { ...mixed, ...restyled(mixed, () => ({ fontFamily: "KaiTi", latinFamily: "Georgia" }), mixed.text) };
  const plain = { ...painted, ...restyled(painted, { fontFamily: "SimSun" }, painted.text) };
  const held: Paragraph = { origin: 3, format: {}, runs: [mixed] };
  const records = [painted, plain].flatMap((at) => editRecords([{ ...held, runs: [at] }], [held])[0]?.runs);
  expect(records).toEqual([
    { text: "质量 mass", srcRun: 0, fontFamily: "Georgia", eaFont: "KaiTi" },
    { text: "质量 mass", srcRun: 0, fontFamily: "SimSun" },
  ]);
});

test("text that is typed after a field gets its format, but doesn't become a field", () => {
  const [record] = editRecords([{ ...second, runs: [page, run(21, " of 9")] }], [second]);
  expect(record?.runs[1]).toMatchObject({ text: " of 9", fontSize: 18, color: "#112233" });
  expect(record?.runs[1]?.srcRun).toBeGreaterThan(0);
});

test.each([
  [4, 8, "p a", ["Hellp a", "rld"]],
  [6, 11, "", ["Hello "]],
  [0, 11, "", [""]],
])("replacing %i to %i by %j", (from, to, text, texts) => {
  expect(replaceRange(first, { paragraph: 0, from, to }, text).runs.map((at) => at.text)).toEqual(texts);
});

test.each([
  [18, 1, 20],
  [19, -1, 18],
  [8, -1, 7],
  [3, 1, 4],
  [96, 1, 115],
  [200, -1, 167],
  [1, -1, 1],
] as const)("from %d points a step of %d leads to %d", (size, step, next) =>
  expect(steppedSize(size, step)).toBe(next),
);
