import { expect, test } from "vitest";
import type { TemplateLayout } from "../../analysis/index.ts";
import { inEmu, pagesOf, picture, text } from "../../analysis/testing/pages.ts";
import { shapeXml } from "../../testing/index.ts";
import { startingPage } from "./starting-page.ts";

const place = (id: number, type: string, y: number, height: number) =>
  shapeXml({ id, box: [600_000, y, 10_000_000, height], paragraphs: '<a:p><a:endParaRPr sz="3300"/></a:p>' }).replace(
    "<p:nvPr/>",
    `<p:nvPr><p:ph type="${type}"/></p:nvPr>`,
  );

test("in an empty template, a new page is a copy of one with a title and a body placeholder", async () => {
  const opening = [place(2, "ctrTitle", 2_000_000, 900_000), place(3, "subTitle", 3_000_000, 900_000)];
  const forText = [place(2, "title", 300_000, 900_000), place(3, "body", 1_500_000, 4_000_000)];
  const slides = await pagesOf(opening, forText);
  const deck = { slides, layouts: [], colors: new Map() };
  const needs = { needsBody: true, isRightToLeft: false };
  expect(startingPage(deck, 0, slides[0]!, needs, false).model).toMatchObject({
    slideIndex: 1,
    title: { id: "e_2" },
    body: { id: "e_3" },
  });
});

test("a new page isn't a copy of one with a photograph beside its text", async () => {
  const beside = (title: string, h: number) => [
    picture(4, [0, 0, 600, h]),
    text(2, [660, 60, 560, 60], title, { px: 40 }),
  ];
  const photos = [beside("The terrace faces north", 720), beside("The rooms show their age", 700)];
  const start = async (pages: string[][], layouts: TemplateLayout[] = []) => {
    const slides = await pagesOf(...pages);
    const needs = { needsBody: false, isRightToLeft: false };
    const deck = { slides, layouts, layoutPath: "beside.xml", colors: new Map() };
    return startingPage(deck, 1, slides[1]!, needs, false);
  };
  const layout = (path: string, x: number, w: number) => {
    const place = (type: string, y: number, h: number) => {
      const [left, top, cx, cy] = inEmu([x, y, w, h]);
      return { type, x: left, y: top, cx, cy };
    };
    return { path, placeholders: [place("title", 60, 60), place("body", 150, 500)] };
  };

  const plain = [text(2, [60, 60, 1160, 60], "What it costs", { px: 40 }), text(3, [60, 150, 1160, 400], "Little")];
  expect((await start([...photos, plain])).model?.slideIndex).toBe(2);
  const layouts = [layout("beside.xml", 660, 560), layout("whole.xml", 60, 1160)];
  expect((await start(photos, layouts)).layout?.path).toBe("whole.xml");
  expect((await start(photos)).model?.title).toMatchObject({ x: 60, w: 1160 });
});
