import { expect, test } from "vitest";
import { EMU_PER_PX } from "../../../shared/index.ts";
import { pageOf } from "../../analysis/testing/pages.ts";
import { shapeXml } from "../../testing/index.ts";
import { deckPoints } from "./deck-points.ts";

const SHORT = "One owner";
const LONG = "One standard for every team, with a clear owner in every department";

test.each([
  ["on one line", SHORT],
  ["on several lines", LONG],
])("points %s tell how much air the deck has between them", async (_, text) => {
  const point = `<a:p><a:pPr marL="342900" indent="-342900"><a:spcAft><a:spcPts val="600"/></a:spcAft><a:buChar char="•"/></a:pPr><a:r><a:rPr sz="2000"/><a:t>${text}</a:t></a:r></a:p>`;
  const box = [100, 100, 400, 500].map((px) => px * EMU_PER_PX) as [number, number, number, number];
  const page = await pageOf([shapeXml({ id: 5, box, paragraphs: point.repeat(3) })]);
  const points = deckPoints([page], 0);
  expect(points).toMatchObject({ bulletChar: "•" });
  expect(points?.air).toBeCloseTo(6 / 20, 1);
  expect(points?.lineSpacingPct).toBeUndefined();
});

test("points whose lines are far apart tell how far", async () => {
  const point = `<a:p><a:pPr marL="342900" indent="-342900"><a:lnSpc><a:spcPct val="170000"/></a:lnSpc><a:buChar char="•"/></a:pPr><a:r><a:rPr sz="2000"/><a:t>${SHORT}</a:t></a:r></a:p>`;
  const box = [100, 100, 400, 500].map((px) => px * EMU_PER_PX) as [number, number, number, number];
  const page = await pageOf([shapeXml({ id: 5, box, paragraphs: point.repeat(3) })]);
  expect(deckPoints([page], 0)).toMatchObject({ air: 0, lineSpacingPct: 170 });
});

test("points below others have the bullets, sizes and indents of the nearest page that has any", async () => {
  const point = (level: number, bullet: string, size: number) =>
    `<a:p><a:pPr lvl="${level}" marL="${254000 * (level + 1)}" indent="-254000"><a:buFont typeface="Arial"/><a:buChar char="${bullet}"/></a:pPr><a:r><a:rPr sz="${size}"/><a:t>${SHORT}</a:t></a:r></a:p>`;
  const main = point(0, "•", 2000).repeat(3);
  const [flat, deep] = await Promise.all(
    [main, main + point(1, "–", 1600)].map((paragraphs) =>
      pageOf([shapeXml({ id: 5, box: [952500, 952500, 3810000, 4762500], paragraphs })]),
    ),
  );
  const points = deckPoints([flat!, deep!], 0);
  expect(points).toMatchObject({
    bulletChar: "•",
    font: "Arial",
    below: { bulletChar: "–", font: "Arial", size: expect.closeTo(0.8) },
  });
  expect(points?.below?.left).toBeCloseTo(1, 1);
});
