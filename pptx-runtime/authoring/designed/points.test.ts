import { expect, test } from "vitest";
import { isRecord } from "../../../shared/index.ts";
import { runsOf } from "../drawn/sent-texts.ts";
import { paletteOf } from "./palette.ts";
import { pointsPiece } from "./points.ts";

const LOOK = {
  ground: "#FFFFFF",
  text: "#222222",
  strong: "#111111",
  soft: "#EEEEEE",
  marks: ["#2563EB"],
  ...({ cards: "filled", steps: "line", callout: "band", corners: "square" } as const),
};

test.each([
  [
    ["Fuel: a fifth", "Half-empty trucks: 61% load"],
    ["Fuel:", "Half-empty trucks:"],
  ],
  [["Fuel: a fifth", "Trucks are half empty"], []],
  [["10:30 arrival", "11:00 talk"], []],
])("the words before the colons are only bold if all items have them: %j", (items, leads) => {
  const sheet = { slideIndex: 0, palette: paletteOf(LOOK) };
  const ops = pointsPiece(sheet, { kind: "bullets", items }, 900, true).draw({ x: 0, y: 0, w: 900, h: 400 });
  const runs = ops.flatMap(({ paragraphs }) =>
    (Array.isArray(paragraphs) ? paragraphs.filter(isRecord) : []).flatMap(runsOf),
  );
  expect(runs.filter(({ bold }) => bold).map(({ text }) => text)).toEqual(leads);
});
