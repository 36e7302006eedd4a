import { expect, test } from "vitest";
import { symbolRunText } from "../../../ooxml/symbols/portable.ts";
import { scaleHexAlpha } from "../tree/index.ts";
import { applyCap, graphemes } from "./characters.ts";
import { HeuristicMetrics } from "./heuristic-metrics.ts";
import { runStyle } from "./run-style.ts";

test.each([
  ["ill", 0.84, 1.04],
  ["👨‍👩‍👧", 1, 1],
  ["🇫🇷", 1, 1],
  ["e\u0301", 0.52, 1.04],
  ["中文※", 3, 1],
  ["\uff76", 0.52, 1.04],
  ["Wf", 1.14, 1.04],
])("%s is estimated at %d em, and %d times that in bold", (text, em, widening) => {
  const measure = (bold: boolean) => new HeuristicMetrics().measure(text, runStyle({ bold }, 1, 1));
  expect(measure(false)).toBeCloseTo(24 * em);
  expect(measure(true)).toBeCloseTo(24 * em * widening);
});

test("the quick way to split text agrees with the segmenter on every character", () => {
  const segmenter = new Intl.Segmenter();
  const wrong = Array.from({ length: 0x10000 }, (_, code) => String.fromCharCode(code))
    .map((char) => `a${char}${char}\n`)
    .filter((text) => graphemes(text).length !== [...segmenter.segment(text)].length);
  expect(wrong).toEqual([]);
}, 30000);

test.each([
  [{ text: "报告" }, "sc"],
  [{ text: "かな" }, "ja"],
  [{ text: "報告", fontScriptHint: "tc" }, "tc"],
  [{ text: "Report" }, undefined],
] as const)("the substitute for a missing font of %j is chosen for %s", (run, script) => {
  expect(runStyle(run, 1, 1).substScript).toBe(script);
});

test.each([
  [{}, 0.925, 17, true],
  [{ fontSize: 10.5 }, 1, 10.5, false],
  [{ fontSize: 12 }, 1, 12, true],
  [{ fontSize: 1, kern: 1 }, 0.3, 1, true],
  [{ kern: 0 }, 1, 18, false],
])("the run %j at font scale %d is set in %d pt", (run, fontScale, pt, kerning) => {
  const fontSizePx = expect.closeTo(pt * 4);
  expect(runStyle(run, 3, fontScale)).toStrictEqual({
    fontFamily: "Arial",
    fontSizePx,
    bold: false,
    italic: false,
    kerning,
  });
});

test("theme references are no families", () => {
  const style = runStyle({ fontFamily: "A", latinFont: "+mn-lt", eaFont: "B" }, 1, 1);
  expect([style.latinFont, style.eaFont]).toEqual([undefined, "B"]);
});

test("symbol codes, capitals and opacity", () => {
  expect(symbolRunText("\uf061bc5\uf035\uf0ff\xa9😀")).toBe("αβχ55\uf0ff♥😀");
  expect(applyCap("straße", "small")).toBe("STRAßE");
  expect([scaleHexAlpha("#000000", 0.5), scaleHexAlpha("#00000080", 0.5)]).toEqual(["#00000080", "#00000040"]);
});
