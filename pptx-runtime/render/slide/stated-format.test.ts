/** Tests formats that are only specified indirectly, from the XML to the render tree. */
import { assert, expect, test } from "vitest";
import { openPptx, setElementFont } from "../../file/index.ts";
import { buildDeck, type DeckDescription, editDeck, shapeXml, solidFillXml } from "../../testing/index.ts";
import { buildRenderSlide } from "../index.ts";

async function shapeNode(shape: string) {
  const { deck } = await openPptx(buildDeck({ slides: [shape] }));
  const [node] = buildRenderSlide(deck.slides[0]!, deck.size, { fitWidthPx: 1280 }).nodes;
  assert(node?.type === "shape" || node?.type === "text");
  return node;
}

test.each([
  ['<a:ln w="76200"/>', { color: "#4472C4", widthPx: 8 }],
  [`<a:ln w="76200">${solidFillXml("FF0000")}</a:ln>`, { color: "#FF0000", widthPx: 8 }],
])("the outline %s keeps its width if the shape's style also has one", async (properties, stroke) => {
  const style = '<p:style><a:lnRef idx="1"><a:schemeClr val="accent1"/></a:lnRef></p:style>';
  expect((await shapeNode(shapeXml({ properties }).replace("</p:sp>", `${style}</p:sp>`))).stroke).toMatchObject(
    stroke,
  );
});

const RUN = '<a:r><a:rPr sz="1500"/><a:t>a</a:t></a:r>';
const TALL_BREAK = `<a:p>${RUN}<a:br/><a:br><a:rPr sz="4500"/></a:br><a:br/>${RUN}</a:p>`;

test("an empty line has the height of its line break's font size", async () => {
  const { text } = await shapeNode(shapeXml({ paragraphs: TALL_BREAK }));
  expect(text?.lines.map(({ height }) => Math.round(height))).toEqual([24, 72, 24, 24]);
});

test("changing a text's font size also changes that of its line breaks", async () => {
  const deck: DeckDescription = { slides: [shapeXml({ paragraphs: TALL_BREAK })] };
  const { reopened } = await editDeck(deck, ({ deck: { slides } }) =>
    setElementFont(slides[0]!, slides[0]!.elements[0]!.id, { fontSizePt: 10 }),
  );
  expect(reopened.deck.slides[0]?.originalXml).toContain('<a:br/><a:br><a:rPr sz="1000"/></a:br>');
});

test.each([
  ['rtl="1"', ""],
  ["", '<a:lvl1pPr rtl="1"/>'],
])("the bullet of a right-to-left paragraph stands to the right of its text (%s%s)", async (own, level) => {
  const paragraphs = `<a:p><a:pPr algn="r" ${own}><a:buChar char="•"/></a:pPr><a:r><a:t>אב</a:t></a:r></a:p>`;
  const { text } = await shapeNode(
    shapeXml({ paragraphs }).replace("<a:lstStyle/>", `<a:lstStyle>${level}</a:lstStyle>`),
  );
  const [bullet, word] = text?.lines[0]?.runs ?? [];
  expect(bullet?.x).toBeGreaterThan(word!.x);
});
