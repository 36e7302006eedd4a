import { expect, test } from "vitest";
import { collectNodeInfos } from "../../../pptx-runtime/analysis/index.ts";
import { agentOn } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import { buildDeck, groupXml, shapeXml, solidFillXml } from "../../../pptx-runtime/testing/index.ts";
import { ownTemplate } from "./own-template.ts";

const px = (...sides: [number, number, number, number]) =>
  sides.map((side) => side * 9525) as [number, number, number, number];
const text = (role: string, words: string) => ({ kind: "text", role, text: words });
const DECISIONS = ["批准明年的预算", "授权签署框架协议", "同意启动选址", "成立项目组", "每季度汇报进展"];
const PAGES = [
  { role: "cover", blocks: [text("title", "年度方案"), text("subtitle", "三件事")] },
  { role: "section", blocks: [text("title", "现状"), text("subtitle", "去年")] },
  { role: "content", cell: 3, blocks: [text("title", "三个理由"), { kind: "bullets", items: DECISIONS }] },
  { role: "closing", blocks: [text("title", "请审议"), { kind: "bullets", items: DECISIONS }] },
];

async function composedOn(deck: Uint8Array) {
  const { template, composition } = await ownTemplate(deck);
  const { agent, snapshot } = await agentOn(template);
  const { json } = await agent.call("compose_deck", { ...composition, pages: PAGES });
  expect(json.droppedBlocks).toBeUndefined();
  const slides = snapshot().slides;
  const pages = slides.map((slide) => collectNodeInfos(slide).filter(({ locked }) => !locked));
  return { pages, grounds: slides.map(({ background }) => background), look: composition.look };
}

test("content doesn't overlap the title in layouts with a subtitle, and several decisions are put on a content page", async () => {
  const place = (id: number, type: string, y: number, h: number) =>
    shapeXml({ id, placeholder: type, box: px(60, y, 1160, h) });
  const title = 'type="title"';
  const layouts = [
    { name: "Cover", shapes: place(2, 'type="ctrTitle"', 280, 60) + place(3, 'type="subTitle" idx="1"', 350, 70) },
    {
      name: "Content",
      shapes: place(2, title, 40, 60) + place(3, 'type="body" idx="1"', 100, 40) + place(4, 'idx="2"', 150, 460),
    },
  ];
  const slides = [
    { layout: 0, shapes: shapeXml({ id: 2, placeholder: 'type="ctrTitle"', text: "Plan" }) },
    { layout: 1, shapes: shapeXml({ id: 2, placeholder: title, text: "Facts" }) },
  ];
  const [, , content = [], closing = []] = (await composedOn(buildDeck({ slides, layouts }))).pages;
  for (const page of [content, closing]) {
    const [heading, ...others] = page;
    expect(heading).toMatchObject({ y: 40 });
    expect(Math.min(...others.map(({ y }) => y))).toBeGreaterThan(110);
  }
});

test("a presentation without placeholders can be a template, with its titles, background and chapter pages", async () => {
  const box = (id: number, y: number, size: number, words: string) =>
    shapeXml({
      id,
      box: px(80, y, 300, 60),
      paragraphs: `<a:p><a:r><a:rPr sz="${size}00">${solidFillXml("FFFFFF")}</a:rPr><a:t>${words}</a:t></a:r></a:p>`,
    });
  const background = `<p:bg><p:bgPr>${solidFillXml("1F84C0")}<a:effectLst/></p:bgPr></p:bg>`;
  const slides = [
    box(2, 40, 30, "Plan") + box(3, 300, 16, "What is said of the plan"),
    box(2, 200, 60, "01") + box(3, 300, 30, "Where we are"),
    ...["Facts", "Costs"].map((words) => box(2, 40, 30, words) + box(3, 300, 16, `What is said of ${words}`)),
  ].map((shapes) => ({ background, shapes }));
  const textStyles =
    '<p:txStyles><p:titleStyle><a:lvl1pPr algn="ctr"><a:defRPr sz="4400"/></a:lvl1pPr></p:titleStyle></p:txStyles>';
  const { pages } = await composedOn(buildDeck({ slides, masters: [{ textStyles }] }));
  const [cover, section, content] = pages;
  expect(cover).toMatchObject([
    { text: "年度方案", fontSizePt: 30, textColor: "#FFFFFF" },
    { text: "三件事", textColor: "#FFFFFF" },
  ]);
  expect(section).toMatchObject([
    { text: "现状", fontSizePt: 30 },
    { text: "去年", y: 360 },
    { text: "01", fontSizePt: 60, y: 200 },
  ]);
  expect(content?.[0]).toMatchObject({ text: "三个理由", fontSizePt: 30, textColor: "#FFFFFF" });
  expect(content?.[0]?.align ?? "left").toBe("left");
  expect(content?.find(({ text }) => text.includes(DECISIONS[0] ?? ""))).toMatchObject({ textColor: "#FFFFFF" });
});

test("a cover that only has a title keeps its background, and is also used for chapters if there is no layout for these", async () => {
  const place = (type: string, y: number, words = "") =>
    shapeXml({ id: 2, placeholder: `type="${type}"`, box: px(80, y, 900, 80), text: words });
  const layouts = [
    { name: "仅标题", shapes: place("title", 40) },
    { name: "节标题", shapes: place("title", 300) },
  ];
  const background = `<p:bg><p:bgPr>${solidFillXml("1B6B45")}<a:effectLst/></p:bgPr></p:bg>`;
  const bar = shapeXml({ id: 3, box: px(0, 0, 30, 720), properties: solidFillXml("1B6B45") });
  const slides = [
    { background, shapes: place("title", 280, "Plan") },
    ...["Facts", "Costs", "Partners"].map((words) => ({ shapes: place("title", 40, words) + bar })),
  ];
  const { pages, grounds, look } = await composedOn(buildDeck({ slides, layouts }));
  const [, , content] = grounds;
  expect(grounds).toMatchObject([{ color: "#1B6B45" }, { color: "#1B6B45" }, content, {}]);
  expect(pages[1]).toMatchObject([{ text: "现状", y: 280 }, { text: "去年" }]);
  // The theme's own accents aren't used on any page.
  expect(look.marks[0]).toBe("#1B6B45");
});

test("titles are found in coloured bars and groups, don't touch lines beside them, and are never white on white", async () => {
  const white = `<a:rPr sz="2400">${solidFillXml("FFFFFF")}</a:rPr>`;
  const dark = `<a:rPr sz="2400">${solidFillXml("203864")}</a:rPr>`;
  const line = (look: string, words: string) => `<a:p><a:pPr algn="ctr"/><a:r>${look}<a:t>${words}</a:t></a:r></a:p>`;
  const rule = (id: number, x: number) => shapeXml({ id, box: px(x, 68, 200, 2), properties: solidFillXml("203864") });
  const heading = (words: string) =>
    rule(2, 240) + rule(3, 840) + shapeXml({ id: 4, box: px(440, 40, 400, 56), paragraphs: line(dark, words) });
  const band = (words: string) =>
    shapeXml({ id: 2, box: px(0, 40, 700, 70), properties: solidFillXml("203864"), paragraphs: line(white, words) });
  const numbered = (words: string) => {
    const box = px(60, 40, 500, 50);
    const number = shapeXml({ id: 3, box: px(60, 40, 50, 50), properties: solidFillXml("203864"), text: "01" });
    const name = shapeXml({ id: 4, box: px(130, 40, 430, 50), paragraphs: line(dark, words) });
    const dot = shapeXml({ id: 5, box: px(100, 200, 20, 20), properties: solidFillXml("203864") });
    return (
      groupXml([number, name], { id: 2, box }) + dot + shapeXml({ id: 6, box: px(140, 190, 800, 40), text: words })
    );
  };
  const place = (id: number, type: string, y: number) =>
    shapeXml({ id, placeholder: `type="${type}"`, box: px(80, y, 900, 80) });
  const layouts = [{ name: "Cover", shapes: place(2, "ctrTitle", 280) + place(3, "subTitle", 380) }];
  const textStyles = `<p:txStyles><p:titleStyle><a:lvl1pPr><a:defRPr sz="4000">${solidFillXml("FFFFFF")}</a:defRPr></a:lvl1pPr></p:titleStyle></p:txStyles>`;
  const composed = async (content: (words: string) => string) => {
    const pages = ["Facts", "Costs", "Risks"].map((words) => ({ shapes: content(words) }));
    return (await composedOn(buildDeck({ slides: [{ shapes: "" }, ...pages], layouts, masters: [{ textStyles }] })))
      .pages;
  };
  const [cover = [], , page = []] = await composed(heading);
  expect(cover.find(({ text }) => text === "年度方案")?.textColor).toBe("#000000");
  const title = page.find(({ text }) => text === "三个理由");
  const rules = page.filter(({ h, y }) => h < 3 && y < 100);
  expect(rules).toHaveLength(2);
  for (const { x, w } of rules) expect(x + w < (title?.x ?? 0) || x > (title?.x ?? 0) + (title?.w ?? 0)).toBe(true);
  expect((await composed(band))[2]).toContainEqual(
    expect.objectContaining({ text: "三个理由", fill: "#203864", textColor: "#FFFFFF" }),
  );
  const [, , list = []] = await composed(numbered);
  expect(list).toContainEqual(expect.objectContaining({ text: "三个理由", y: 40, textColor: "#203864" }));
  // A dot in front of a text is removed together with the text.
  expect(list.filter(({ w, h }) => w === 20 && h === 20)).toEqual([]);
});
