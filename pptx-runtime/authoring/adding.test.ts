import { expect, test } from "vitest";
import { pageOf, pagesOf, panel, text } from "../analysis/testing/pages.ts";
import { planBlock } from "./adding.ts";
import { SIZE } from "./testing/applied.ts";

const TABLE = { headers: ["Step", "Owner"], rows: [["Plan", "Ana"]] };
const CHART = { chartKind: "bar", categories: ["a", "b"], series: [{ name: "Sales", values: [1, 2] }] };
const TEMPLATE = {
  ...{ layouts: [], area: undefined, layoutPage: () => undefined, uniqueLinks: () => [] },
  ...{ colors: new Map<string, string>(), fonts: [], pictureColors: () => [], paint: () => undefined },
};

test.each([
  ["words beside which the template has a drawing", {}, 1000],
  ["a panel, which covered that drawing already", { fill: "FFFFFF" }, 1180],
])("a table takes the place of %s", async (_, look, right) => {
  const body = text(2, [100, 200, 1080, 400], "Plan\nBuild", look);
  const page = await pageOf([body], { layout: [panel(20, [1000, 420, 200, 300], "4D7C0F")] });
  const deck = { slides: [page], sizeEmu: SIZE, template: TEMPLATE };
  const { region } = planBlock(deck, page, 0, { replaceElementId: "e_2" }, { table: TABLE });
  expect(1280 * (region.x + region.w)).toBeLessThanOrEqual(right);
  expect(1280 * (region.x + region.w)).toBeGreaterThan(right - 50);
});

test("a table may cover a decoration of the template if the deck's own texts do", async () => {
  const layout = [panel(20, [900, 0, 380, 330], "F4F6F8")];
  const words = ["Sales", "Costs", "Staff", "Plans", "Risks"];
  const title = (name: string) => text(2, [80, 40, 800, 60], name, { px: 40 });
  const pages = words.map((name) => [
    title(name),
    text(3, [80, 160, 1120, 460], `${name} grew in all regions\nMore of it`),
  ]);
  const written = await pagesOf(...pages);
  const page = await pageOf([title("Next")], { layout });
  const slides = [...written, page];
  const paint = (_: unknown, width: number) => {
    const height = Math.round((width * 9) / 16);
    return { width, height, rgba: new Uint8ClampedArray(4 * width * height).fill(250) };
  };
  const template = { ...TEMPLATE, paint, area: { x: 0.0625, y: 0.22, w: 0.875, h: 0.64 } };
  const { region } = planBlock({ slides, sizeEmu: SIZE, template }, page, 5, {}, { table: TABLE });
  expect(region.y).toBeLessThan(0.26);
  expect(region.w).toBeGreaterThan(0.8);
});

test("a chart may be higher than a content area that is only high enough for text", async () => {
  const page = await pageOf([text(2, [80, 40, 900, 60], "Sales", { px: 40 })]);
  const template = { ...TEMPLATE, area: { x: 0.05, y: 0.25, w: 0.9, h: 0.25 } };
  const { region } = planBlock({ slides: [page], sizeEmu: SIZE, template }, page, 0, {}, { chart: CHART });
  expect(region.h).toBeGreaterThan(0.5);
});
