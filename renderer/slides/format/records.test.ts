import { expect, test } from "vitest";
import { stopToAdd } from "./gradient.ts";
import { lineRecord } from "./line-style.ts";
import { SHADOW_PRESETS, shadowFromPreset } from "./shadows.ts";

test.each([
  [-5, "#3366CC"],
  [0, "#3366CC"],
  [50, "#3366CC80"],
  [120, "#3366CC00"],
])("a line that is %d per cent transparent", (transparencyPct, color) => {
  expect(lineRecord(undefined, { color: "#3366CC", transparencyPct })).toEqual({ color, widthPt: 1 });
});

test("a change of a line keeps all other properties", () => {
  const gradient = { stops: [{ pos: 0, color: "#112233" }], angleDeg: 30 };
  const stroke = { color: "#11223380", widthPx: 3, widthPt: 2, dashPreset: "lgDash", cap: "round" as const, gradient };
  const kept = { color: "#11223380", dash: "lgDash", cap: "rnd" };
  expect(lineRecord(stroke, { widthPt: 4 })).toStrictEqual({ ...kept, widthPt: 4, gradient });
  expect(lineRecord(stroke, { gradient: undefined })).toStrictEqual({ ...kept, widthPt: 2 });
});

test("a shadow preset sets the transparency, but not the colour", () => {
  const colors = SHADOW_PRESETS.map((preset) => shadowFromPreset(preset, "#FF000011").color);
  expect(new Set(colors)).toEqual(new Set(["#FF000066", "#FF000080", "#FF000033"]));
});

test("a new gradient stop halves the widest gap", () => {
  const stops = [
    { pos: 1, color: "#0000FF" },
    { pos: 0, color: "#00FF00" },
    { pos: 0.2, color: "#2000FF" },
  ];
  expect(stopToAdd(stops)).toEqual({ pos: 0.6, color: "#1000FF" });
});
