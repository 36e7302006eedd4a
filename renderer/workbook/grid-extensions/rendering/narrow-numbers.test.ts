import { CellValueType, HorizontalAlign } from "@univerjs/core";
import { FontCache, Text } from "@univerjs/engine-render";
import { afterEach, expect, test, vi } from "vitest";
import { patchNarrowNumbers } from "./narrow-numbers.ts";

afterEach(() => vi.restoreAllMocks());

/** Returns what is drawn for a number in a cell with text wrapping. Each letter is 7 pixels wide. */
function drawNumber(text: string, width: number) {
  patchNarrowNumbers();
  const measured = { fontBoundingBoxAscent: 10, fontBoundingBoxDescent: 3 };
  vi.spyOn(FontCache, "getMeasureText").mockImplementation(
    (text) => ({ ...measured, width: 7 * text.length }) as ReturnType<typeof FontCache.getMeasureText>,
  );
  let [origin, scale] = [0, 1];
  const drawn: { readonly text: string; readonly from: number; readonly to: number }[] = [];
  const context = {
    save() {},
    restore() {},
    translate: (by: number) => (origin += by),
    scale: (by: number) => (scale *= by),
    fillText: (text: string, x: number) =>
      drawn.push({ text, from: origin + scale * x, to: origin + scale * (x + 7 * text.length) }),
  };
  Text.drawWith(context as never, {
    text,
    warp: true,
    fontStyle: "11pt Calibri",
    width,
    height: 20,
    left: 2,
    top: 2,
    hAlign: HorizontalAlign.RIGHT,
    cellValueType: CellValueType.NUMBER,
  });
  return drawn;
}

test.each([
  [100, "€ 64,629.80"],
  [77, "€ 64,629.80"],
  [75, "€ 64,629.80"],
  [70, "##########"],
])("in %i pixels, a number that needs 77 is drawn completely or replaced by ###", (width, expected) => {
  const drawn = drawNumber("€ 64,629.80", width);
  expect(drawn).toMatchObject([{ text: expected }]);
  expect(drawn[0]?.from).toBeGreaterThanOrEqual(2);
  expect(drawn[0]?.to).toBeLessThanOrEqual(2 + width + 1e-9);
});

test.each([
  [100, ["12", " Sat 5"]],
  [41, ["12", " Sat 5"]],
  [20, ["##"]],
])("in %i pixels, a number is wrapped only where its format has a line break", (width, expected) => {
  expect(drawNumber("12\n Sat 5", width).map(({ text }) => text)).toEqual(expected);
});
