import { expect, test } from "vitest";
import { themeSwatches } from "./palette.ts";

test.each([
  ["#4472C4", "#4472C4 #DAE3F3 #B4C7E7 #8FAADC #2F5597 #203864"],
  ["#FFFFFF", "#FFFFFF #F2F2F2 #D9D9D9 #BFBFBF #A6A6A6 #808080"],
  ["#000000", "#000000 #808080 #595959 #404040 #262626 #0D0D0D"],
])("the variants of %s are those that documents know", (color, variants) => {
  expect(
    themeSwatches([{ color }])
      .map(({ choice }) => choice.color)
      .join(" "),
  ).toBe(variants);
});
