import { expect, test } from "vitest";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { pageOf } from "../../analysis/testing/pages.ts";
import { shapeXml, solidFillXml } from "../../testing/index.ts";
import { nearestCardLook } from "./deck-cards.ts";

test.each([
  ["a short Chinese sentence", "打造红色物业示范点3个", "#DDEEFF"],
  ["an English sentence", "Open three model sites", "#DDEEFF"],
  ["nothing but a Chinese label", "抓党建", undefined],
])("boxes in a row with %s on them are cards or not", async (_, text, fill) => {
  const boxes = [100, 500].map((x, at) => {
    const box = [x, 200, 300, 200].map((px) => px * EMU_PER_PX) as [number, number, number, number];
    return shapeXml({ id: 5 + at, box, properties: solidFillXml("DDEEFF"), text });
  });
  expect(nearestCardLook([await pageOf(boxes)], 0)?.fill).toBe(fill);
});
