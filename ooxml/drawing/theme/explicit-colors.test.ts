import { expect, it } from "vitest";
import { collectExplicitColors, hueDist } from "./explicit-colors.ts";

const XML = `<a:srgbClr val="ff0000"><a:alpha val="5"/></a:srgbClr><a:srgbClr val="00aa00"/><a:srgbClr val='FF0000'/>`;

it("counts explicit colours whatever their case", () => {
  expect([...collectExplicitColors([XML, '<a:srgbClr val="FF0000"/>'])]).toEqual([
    ["FF0000", 2],
    ["00AA00", 1],
  ]);
});

it("measures hues around the circle", () => {
  expect([hueDist(350, 10), hueDist(0, 180)]).toEqual([20, 180]);
});
