import { expect, test } from "vitest";
import { collectNodeInfos, layoutOf, nodeIndex } from "../../analysis/index.ts";
import { buildDeck, shapeXml, solidFillXml } from "../../testing/index.ts";
import { px } from "../testing/decks.ts";
import { agentOn } from "../testing/test-server.ts";

/** The looks of a text, in the template's placeholder and on the pages. */
const looks = (pt: number, rgb: string) => `sz="${100 * pt}">${solidFillXml(rgb)}`;
const [TITLE, TEXT] = [looks(28, "C00000"), looks(20, "404040")];
const COVER_TITLE = looks(48, "FFFFFF");
const bullet = '<a:pPr marL="342900" indent="-342900"><a:buChar char="•"/></a:pPr>';

const place = (id: number, type: string, y: number, h: number, look: string) =>
  shapeXml({
    id,
    placeholder: `type="${type}" idx="${100 + id}"`,
    box: px(60, y, 1100, h),
    paragraphs: `<a:p><a:pPr marL="0" indent="0"><a:buNone/></a:pPr><a:endParaRPr sz="1800"/></a:p>`,
  })
    .replace("<a:lstStyle/>", `<a:lstStyle><a:lvl1pPr><a:buNone/><a:defRPr ${look}</a:defRPr></a:lvl1pPr></a:lstStyle>`)
    .replace('<a:endParaRPr sz="1800"/>', `<a:endParaRPr ${look}</a:endParaRPr>`);

const written = (id: number, type: string, y: number, h: number, look: string, lines: string[], format = "") =>
  shapeXml({
    id,
    placeholder: `type="${type}" idx="${100 + id}"`,
    box: px(60, y, 1100, h),
    bodyPr: type === "title" ? '<a:bodyPr anchor="ctr"/>' : "<a:bodyPr/>",
    paragraphs: lines.map((line) => `<a:p>${format}<a:r><a:rPr ${look}</a:rPr><a:t>${line}</a:t></a:r></a:p>`).join(""),
  });

const title = (text: string) => written(2, "title", 30, 80, TITLE, [text]);
const text = (lines: string[]) => written(3, "body", 150, 480, TEXT, lines, bullet);
const card = (id: number, words: string) =>
  shapeXml({ id, box: px(60 + 380 * (id - 5), 200, 340, 160), properties: solidFillXml("DDEEFF"), text: words });
const figure = shapeXml({
  id: 4,
  box: px(240, 250, 800, 150),
  paragraphs: `<a:p><a:r><a:rPr ${looks(60, "C05000")}</a:rPr><a:t>2,860 万元</a:t></a:r></a:p>`,
});

const COVER = [
  written(2, "title", 150, 150, COVER_TITLE, ["Hand hygiene"]),
  written(3, "body", 330, 80, COVER_TITLE, ["For new staff"]),
];
const layouts = [
  { shapes: [place(2, "title", 150, 150, COVER_TITLE), place(3, "body", 330, 80, COVER_TITLE)] },
  { shapes: [place(2, "title", 30, 80, TITLE), place(3, "body", 150, 480, TEXT)] },
  { shapes: [place(2, "title", 30, 80, TITLE)] },
];

/** The deck as it was written, or after its texts were made into cards. */
function deckWith(kind: "texts" | "cards"): Uint8Array {
  const points = ["Wash for 40 seconds", "Dry with paper towels", "Change gloves between patients"];
  const content = kind === "texts" ? [text(points)] : points.map((point, at) => card(5 + at, point));
  return buildDeck({
    layouts,
    slides: [
      { shapes: COVER, layout: 0 },
      { shapes: [title("Why it matters"), ...content], layout: 1 },
      { shapes: [title("Three steps"), card(5, "One"), card(6, "Two")], layout: 2 },
      { shapes: [title("What it costs"), figure], layout: 2 },
    ],
  });
}

const set = (el: string, lines: string[], format = {}) => ({
  op: "setText",
  target: { el },
  paragraphs: lines.map((line) => ({ runs: [{ text: line }], ...format })),
});

test.each([
  ["behind the cover", "texts", 0],
  ["behind the cover once the deck's texts are cards", "cards", 0],
  ["in the middle once the deck's texts are cards", "cards", 1],
  ["at the end once the deck's texts are cards", "cards", 3],
] as const)("a new page %s looks like the deck's pages of text", async (_, kind, anchor) => {
  const { agent, snapshot } = await agentOn(deckWith(kind));
  const insertAfterSlideId = snapshot().slideIds[anchor];
  const ops = [set("@title", ["Summary"]), set("@body", ["Costs fell", "Sales rose"])];
  const { json } = await agent.call("compose_slide", { insertAfterSlideId, ops });
  const slide = snapshot().slides[json.slideIndex]!;
  const infos = collectNodeInfos(slide);
  expect(infos).toMatchObject([
    { text: "Summary", fontSizePt: 28, textColor: "#C00000", y: 30 },
    { text: "Costs fell\nSales rose", fontSizePt: 20, textColor: "#404040", y: 150 },
  ]);
  const [heading, points] = infos.map(({ id }) => layoutOf(nodeIndex(slide).get(id)));
  expect(heading?.anchor).toBe("middle");
  expect(points?.lines.map(({ runs }) => runs[0]?.text)).toEqual(["•", "•"]);
});

test("a single point keeps the bullet that was sent for it, also once the deck's texts are cards", async () => {
  const { agent, snapshot } = await agentOn(deckWith("cards"));
  const ops = [set("@title", ["Summary"]), set("@body", ["Costs fell"], { bullet: "char" })];
  const { json } = await agent.call("append_slide", { ops });
  const slide = snapshot().slides[json.slideIndex]!;
  expect(layoutOf(slide.nodes[1])?.lines[0]?.runs[0]?.text).toBe("•");
});
