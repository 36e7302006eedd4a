import { expect, test } from "vitest";
import { collectNodeInfos } from "../../../pptx-runtime/analysis/index.ts";
import { agentOn } from "../../../pptx-runtime/mcp/testing/test-server.ts";
import { buildDeck, shapeXml, solidFillXml } from "../../../pptx-runtime/testing/index.ts";
import { ownTemplate } from "./own-template.ts";

const px = (...sides: [number, number, number, number]) =>
  sides.map((side) => side * 9525) as [number, number, number, number];
const text = (role: string, words: string) => ({ kind: "text", role, text: words });
const DECISIONS = ["批准明年的预算", "授权签署框架协议", "同意启动选址", "成立项目组", "每季度汇报进展"];
const PAGES = [
  { role: "cover", blocks: [text("title", "年度方案"), text("subtitle", "三件事")] },
  { role: "content", cell: 3, blocks: [text("title", "三个理由"), { kind: "bullets", items: DECISIONS }] },
  { role: "closing", blocks: [text("title", "请审议"), { kind: "bullets", items: DECISIONS }] },
];

async function composedOn(deck: Uint8Array) {
  const { template, composition } = await ownTemplate(deck);
  const { agent, snapshot } = await agentOn(template);
  const { json } = await agent.call("compose_deck", { ...composition, pages: PAGES });
  expect(json.droppedBlocks).toBeUndefined();
  return snapshot().slides.map((slide) => collectNodeInfos(slide).filter(({ locked }) => !locked));
}

test("content keeps clear of the title where the layout has a subtitle, and many decisions get a page for content", async () => {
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
  const [, content = [], closing = []] = await composedOn(buildDeck({ slides, layouts }));
  for (const page of [content, closing]) {
    const [heading, ...others] = page;
    expect(heading).toMatchObject({ y: 40 });
    expect(Math.min(...others.map(({ y }) => y))).toBeGreaterThan(110);
  }
});

test("a presentation drawn with text boxes lends its titles' looks and its ground", async () => {
  const box = (id: number, y: number, size: number, words: string) =>
    shapeXml({
      id,
      box: px(80, y, 300, 60),
      paragraphs: `<a:p><a:r><a:rPr sz="${size}00">${solidFillXml("FFFFFF")}</a:rPr><a:t>${words}</a:t></a:r></a:p>`,
    });
  const background = `<p:bg><p:bgPr>${solidFillXml("1F84C0")}<a:effectLst/></p:bgPr></p:bg>`;
  const slides = ["Plan", "Facts", "Costs"].map((words) => ({
    background,
    shapes: box(2, 40, 30, words) + box(3, 300, 16, `What is said of ${words}`),
  }));
  const [cover, content] = await composedOn(buildDeck({ slides }));
  expect(cover).toMatchObject([
    { text: "年度方案", fontSizePt: 30, textColor: "#FFFFFF" },
    { text: "三件事", textColor: "#FFFFFF" },
  ]);
  expect(content?.[0]).toMatchObject({ text: "三个理由", fontSizePt: 30, textColor: "#FFFFFF" });
  expect(content?.find(({ text }) => text.includes(DECISIONS[0] ?? ""))).toMatchObject({ textColor: "#FFFFFF" });
});
