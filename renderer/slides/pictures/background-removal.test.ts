import { expect, test } from "vitest";
import { dominantBorderColors, removeBorderBackground } from "./background-removal.ts";

const PIXELS: Record<string, number[]> = {
  w: [255, 255, 255, 255],
  g: [235, 235, 235, 255],
  r: [200, 0, 0, 255],
  b: [0, 0, 200, 255],
  f: [9, 90, 9, 5],
  ".": [0, 0, 0, 0],
};

function image(drawing: string) {
  const rows = drawing.split(" ");
  const data = new Uint8ClampedArray([...rows.join("")].flatMap((letter) => PIXELS[letter] ?? []));
  return { data, width: rows[0]?.length ?? 0, height: rows.length };
}

test.each([
  ["what an object encloses stays", "wwwww wrrrw wrwrw wrrrw wwwww", 0, "..... .rrr. .rwr. .rrr. .....", 16],
  ["a border of two colours", "wwbb wrrb wwbb", 0, ".... .rr. ....", 10],
  ["a near colour within the tolerance", "wwww wgrw wwww", 20, ".... ..r. ....", 11],
  ["a near colour beyond it", "wwww wgrw wwww", 10, ".... .gr. ....", 10],
  ["clear pixels let it through, and only faint ones count", "wwwww w.frw wwwww", 0, "..... ...r. .....", 13],
  ["a clear border has no background", "... .w. ...", 100, "... .w. ...", 0],
  ["a single pixel", "r", 0, ".", 1],
  ["no pixel", "", 50, "", 0],
])("%s", (_, before, tolerance, after, count) => {
  const input = image(before);
  const { data, removedCount } = removeBorderBackground(input, tolerance);
  const left = [...before.replaceAll(" ", "")].map((letter, at) => (data[4 * at + 3] ? letter : ".")).join("");
  expect([left, removedCount]).toEqual([after.replaceAll(" ", ""), count]);
  expect(input).toEqual(image(before));
});

test("the palette begins with the most frequent colour, and has none that only touches the border", () => {
  expect(dominantBorderColors(image("bbbwwrwwww bbbwwwwwww"))).toEqual([
    [255, 255, 255],
    [0, 0, 200],
  ]);
});
