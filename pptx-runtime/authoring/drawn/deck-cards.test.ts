import { expect, test } from "vitest";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { pageOf } from "../../analysis/testing/pages.ts";
import { shapeXml } from "../../testing/index.ts";
import { nearestCardLook } from "./deck-cards.ts";

test.each([
  ["a short Chinese sentence", "打造红色物业示范点3个", 100_000, "#DDEEFF"],
  ["an English sentence on a translucent ground", "Open three model sites", 60_000, "#DDEEFF99"],
  ["nothing but a Chinese label", "抓党建", 100_000, undefined],
])("boxes in a row with %s on them are cards or not", async (_, text, opacity, fill) => {
  const properties = `<a:solidFill><a:srgbClr val="DDEEFF"><a:alpha val="${opacity}"/></a:srgbClr></a:solidFill>`;
  const boxes = [100, 500].map((x, at) => {
    const box = [x, 200, 300, 200].map((px) => px * EMU_PER_PX) as [number, number, number, number];
    return shapeXml({ id: 5 + at, box, properties, text });
  });
  expect(nearestCardLook([await pageOf(boxes)], 0)?.fill).toBe(fill);
});
