import { expect, test } from "vitest";
import { pageOf, panel, text } from "../analysis/testing/pages.ts";
import { planBlock } from "./adding.ts";
import { SIZE } from "./testing/applied.ts";

const TABLE = { headers: ["Step", "Owner"], rows: [["Plan", "Ana"]] };

test.each([
  ["words beside which the template has a drawing", {}, 1000],
  ["a panel, which covered that drawing already", { fill: "FFFFFF" }, 1180],
])("a table takes the place of %s", async (_, look, right) => {
  const body = text(2, [100, 200, 1080, 400], "Plan\nBuild", look);
  const page = await pageOf([body], { layout: [panel(20, [1000, 420, 200, 300], "4D7C0F")] });
  const drawnElsewhere = { layouts: [], area: undefined, layoutPage: () => undefined, uniqueLinks: () => [] };
  const looks = { colors: new Map<string, string>(), fonts: [], pictureColors: () => [], paint: () => undefined };
  const template = { ...drawnElsewhere, ...looks };
  const deck = { slides: [page], sizeEmu: SIZE, template };
  const { region } = planBlock(deck, page, 0, { replaceElementId: "e_2" }, { table: TABLE });
  expect(1280 * (region.x + region.w)).toBeLessThanOrEqual(right);
  expect(1280 * (region.x + region.w)).toBeGreaterThan(right - 50);
});
