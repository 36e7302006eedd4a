import { expect, test } from "vitest";
import { pagesOf, panel, picture, text } from "../../analysis/testing/pages.ts";
import { sharedElements } from "./page-frame.ts";

test("a button on most pages is a shared element, even if its position differs", async () => {
  const onPage = (x: number) => [text(2, [60, x / 2, 900, 60], "Some words"), picture(3, [x, 560, 50, 50])];
  const pages = await pagesOf(...[600, 640, 680, 750].map(onPage), [picture(3, [60, 160, 600, 400])]);
  expect([2, 4].map((page) => sharedElements(pages, page).map(({ id }) => id))).toEqual([["e_3"], []]);
});

test.each(["Source : Eurostat", "资料来源：市场部", "Fuente: INE", "出典：総務省"])(
  "%s belongs to each page",
  async (note) => {
    const onPage = (words: string) => [
      text(2, [60, 60, 900, 60], words),
      text(3, [60, 640, 500, 24], note),
      text(4, [900, 640, 300, 24], "Northgate Mutual"),
    ];
    const pages = await pagesOf(...["Plan", "Sales", "Costs"].map(onPage));
    expect(sharedElements(pages, 1).map(({ id }) => id)).toEqual(["e_4"]);
  },
);

test("dots before list items aren't shared elements, but a dot before the same text on each page is", async () => {
  const onPage = (words: string) => [
    panel(2, [100, 200, 20, 20], "0B5FA5", { preset: "ellipse" }),
    text(3, [140, 195, 900, 30], `First ${words}`),
    panel(4, [100, 500, 20, 20], "0B5FA5", { preset: "ellipse" }),
    text(5, [140, 495, 900, 30], "Contents"),
  ];
  const pages = await pagesOf(...["plan", "sale", "cost"].map(onPage));
  expect(sharedElements(pages, 1).map(({ id }) => id)).toEqual(["e_4", "e_5"]);
});

test("background photographs are shared elements, even if each page has another one", async () => {
  const onPage = (words: string) => [
    picture(2, [0, 0, 1280, 720]),
    text(3, [60, 60, 900, 60], words),
    picture(4, [100, 200, 400, 300]),
  ];
  const pages = (await pagesOf(...["Plan", "Sales", "Costs"].map(onPage))).map((page, at) => ({
    ...page,
    nodes: page.nodes.map((node) => (node.type === "picture" ? { ...node, dataUrl: `data:,${at}` } : node)),
  }));
  expect(sharedElements(pages, 1).map(({ id }) => id)).toEqual(["e_2"]);
});
