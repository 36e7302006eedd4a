import { expect, test } from "vitest";
import { houseStyle, styleOnCard } from "../index.ts";
import { pageOf, pagesOf, panel, picture, text } from "../testing/pages.ts";

const FULL = [0, 0, 1280, 720] as const;
const WORDS = "Words on the page that go on for long enough to be its running text";
const styleOn = async (layout: readonly string[], color: string) =>
  houseStyle([await pageOf([text(2, [64, 200, 1100, 300], WORDS, { px: 24, color })], { layout })], 0);

test("what is added to a page can be read on what the template paints behind its content", async () => {
  const onPanel = await styleOn([panel(5, FULL, "333333"), panel(6, [40, 40, 1200, 600], "FFFFFF")], "222222");
  expect(onPanel).toMatchObject({ background: "#FFFFFF", paper: "#FFFFFF", detail: { color: "#222222" } });
  const onPicture = await styleOn([picture(5, FULL)], "FFFFFF");
  expect(onPicture).toMatchObject({
    detail: { color: "#FFFFFF" },
    table: { body: { fill: "#FFFFFF", text: "#000000" } },
  });
  expect(styleOnCard(onPicture)).toMatchObject({ card: { fill: "#FFFFFF" }, detail: { color: "#000000" } });
  expect(styleOnCard(onPanel)).toBe(onPanel);
});

test("on a mid blue, what is added is white as the page's own text, though black could be read better", async () => {
  const { detail, table } = await styleOn([panel(5, FULL, "1F84C0")], "FFFFFF");
  expect([detail.color, table.body.text]).toEqual(["#FFFFFF", "#FFFFFF"]);
});

test("a page whose only text is stressed gets content in the deck's own colour", async () => {
  const words = "What becomes of the old telephones in your drawer?";
  const pages = ["222222", "222222", "C2410C"].map((color) => [text(2, [60, 60, 900, 200], words, { color })]);
  const { detail, table } = houseStyle(await pagesOf(...pages), 2);
  expect([detail.color, table.body.text]).toEqual(["#222222", "#222222"]);
  const { detail: ofOrangeDeck } = houseStyle(await pagesOf(pages[2]!, pages[2]!), 1);
  expect(ofOrangeDeck.color).toBe("#C2410C");
});
