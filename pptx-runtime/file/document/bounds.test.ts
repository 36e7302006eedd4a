import { expect, test } from "vitest";
import { buildDeck, type DeckDescription, NAMESPACES, shapeXml } from "../../testing/index.ts";
import { openPptx } from "../index.ts";

/** Each series claims 10,000 points and holds one. */
function charts(series: number, frames: number): DeckDescription {
  const frame =
    '<p:graphicFrame><a:graphic><a:graphicData uri="x/chart"><c:chart r:id="c"/></a:graphicData></a:graphic></p:graphicFrame>';
  const ser = '<c:ser><c:val><c:numLit><c:ptCount val="10000"/><c:pt><c:v>1</c:v></c:pt></c:numLit></c:val></c:ser>';
  const plot = `<c:areaChart><c:grouping val="stacked"/>${ser.repeat(series)}</c:areaChart>`;
  return {
    slides: [{ shapes: frame.repeat(frames), rels: [{ id: "c", type: "chart", target: "../chart.xml" }] }],
    parts: { "ppt/chart.xml": `<c:chartSpace><c:chart><c:plotArea>${plot}</c:plotArea></c:chart></c:chartSpace>` },
  };
}

const slideList = (count: number) =>
  `<p:presentation ${NAMESPACES}><p:sldIdLst>${'<p:sldId r:id="rId2"/>'.repeat(count)}</p:sldIdLst></p:presentation>`;

test.each<[string, () => DeckDescription]>([
  ["its markup expands to 33 MiB", () => ({ parts: { "ppt/any.xml": " ".repeat(33 * 2 ** 20) } })],
  ["slide1.xml holds too many paragraphs", () => ({ slides: [shapeXml({ paragraphs: "<a:p/>".repeat(200_001) })] })],
  ["it holds too many elements", () => ({ slides: ["<a/>".repeat(500_000), "<a/>".repeat(500_000)] })],
  ["it lists the same slides over and over", () => ({ parts: { "ppt/presentation.xml": slideList(20_000) } })],
  [
    "too many shapes on too many slides",
    () => ({ masters: [{ shapes: "<p:sp/>".repeat(10_000) }], slides: Array(51).fill("") }),
  ],
  ["its charts and diagrams hold too many points", () => charts(10, 300)],
])("a small file is refused when %s", async (problem, describe) => {
  await expect(openPptx(buildDeck(describe()))).rejects.toMatchObject({
    code: "PPTX_ARCHIVE_UNSAFE",
    message: expect.stringContaining(problem),
  });
});

test("a slide that is listed twice still opens", async () => {
  const { deck } = await openPptx(buildDeck({ parts: { "ppt/presentation.xml": slideList(2) } }));
  expect(deck.slides).toHaveLength(2);
});

test("a chart of millions of gaps is kept without being read", async () => {
  const { deck } = await openPptx(buildDeck(charts(300, 1)));
  expect(deck.slides[0]?.elements).toMatchObject([{ type: "passthrough", kind: "chart" }]);
});

test("an extremely long text is kept without being read, and the other elements of its slide are shown", async () => {
  const text = (count: number) => shapeXml({ paragraphs: `<a:p><a:r><a:t>${"a ".repeat(count)}</a:t></a:r></a:p>` });
  const { deck } = await openPptx(buildDeck({ slides: [text(20_000) + text(100_000) + text(10)] }));
  expect(deck.slides[0]?.elements.map(({ type }) => type)).toEqual(["shape", "passthrough", "shape"]);
});
