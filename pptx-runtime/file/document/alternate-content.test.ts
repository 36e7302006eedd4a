import { describe, expect, it } from "vitest";
import { findElements, sliceSpan } from "../../../ooxml/index.ts";
import { buildDeck, groupXml, pictureXml, shapeXml, tableXml } from "../../testing/index.ts";
import {
  editPictureSrcRect,
  editTableStructure,
  foldElement,
  materializeSlide,
  openPptx,
  paragraphsOf,
  type ShapeElement,
  setElementFill,
  setElementTextAnchor,
  strokePatchToModel,
} from "../index.ts";

const TRANSFORM = { offset: { x: 11, y: 22, cx: 33, cy: 44 }, rot: 0, flipH: false, flipV: false };
const BOX = '<a:off x="11" y="22"/><a:ext cx="33" cy="44"/>';

async function open(choice: string, fallback: string) {
  const xml = `<mc:AlternateContent><mc:Choice Requires="x">${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent>`;
  const opened = await openPptx(buildDeck({ slides: [xml] }));
  const slide = opened.deck.slides[0]!;
  const reread = () => {
    const element = materializeSlide(opened, 0)!.elements[0]!;
    const { originalXml } = element.anchor;
    const branch = (name: string) => sliceSpan(originalXml, findElements(originalXml, name)[0]!);
    return { element, choice: branch("mc:Choice"), fallback: branch("mc:Fallback") };
  };
  return { opened, slide, element: slide.elements[0]!, reread };
}

describe("edits of alternate content", () => {
  const equation = "<a:p><a:r><a:t>So </a:t></a:r><a14:m><m:oMath/></a14:m></a:p>";

  it("change both branches of a shape with an equation, but not the equation", async () => {
    const { opened, slide, element, reread } = await open(shapeXml({ paragraphs: equation }), shapeXml({ text: " " }));
    const stroke = strokePatchToModel({ color: "#FF0000", widthEmu: 12700 });
    (element as ShapeElement).text!.paragraphs = [{ runs: [{ text: "a" }] }, { runs: [{ text: "b" }] }];
    Object.assign(element, { transform: TRANSFORM, stroke, dirty: true, dirtyTransform: true, dirtyStroke: true });
    setElementFill(opened, slide, element.id, "#123456");
    setElementTextAnchor(slide, element.id, "bottom");

    const { element: read, choice } = reread();
    expect(read).toMatchObject({
      transform: TRANSFORM,
      stroke,
      fill: { color: "#123456" },
      text: { anchor: "bottom", paragraphs: [{ runs: [{ text: "a" }] }, { runs: [{ text: "b" }] }] },
    });
    expect(choice).toMatch(new RegExp(`${BOX}.*123456.*FF0000.*anchor="b"`));
    expect(paragraphsOf(choice)).toEqual([equation]);
  });

  it("move an equation box without a fallback, and leave its text alone", async () => {
    const { element, reread } = await open(shapeXml({ paragraphs: equation }), "");
    Object.assign(element, { transform: TRANSFORM, dirtyTransform: true });
    const { element: read, choice } = reread();
    expect(read.transform).toEqual(TRANSFORM);
    expect(choice).toContain(BOX);
    expect(paragraphsOf(choice)).toEqual([equation]);
  });

  it("move a group in both branches", async () => {
    const { element, reread } = await open(groupXml([shapeXml()]), groupXml([pictureXml("rId9")]));
    Object.assign(element, { transform: TRANSFORM, dirtyTransform: true });
    const { element: read, choice } = reread();
    expect(read.transform).toEqual(TRANSFORM);
    expect(choice).toContain(BOX);
  });

  it("write plain text into both branches", async () => {
    const { element, reread } = await open(shapeXml({ text: "old" }), shapeXml({ text: "old" }));
    (element as ShapeElement).text!.paragraphs[0]!.runs[0]!.text = "new";
    element.dirty = true;
    expect(reread().element.anchor.originalXml.match(/>(old|new)</g)).toEqual([">new<", ">new<"]);
  });

  it.each([
    "<p:graphicFrame><p:xfrm>BOX</p:xfrm><a:graphic><p:pic><p:blipFill/><p:spPr/></p:pic></a:graphic></p:graphicFrame>",
    '<p:contentPart r:id="rId7"><p14:xfrm>BOX</p14:xfrm></p:contentPart>',
  ])("an edit of the fallback picture only changes the position of %s", async (template) => {
    const { slide, element, reread } = await open(template.replace("BOX", ""), pictureXml("rId9"));
    Object.assign(element, { transform: TRANSFORM, dirtyTransform: true, dirtyStroke: true });
    editPictureSrcRect(slide, element.id, { l: 0.5 });
    const { element: read, choice } = reread();
    expect(read).toMatchObject({ transform: TRANSFORM, srcRect: { l: 0.5 } });
    expect(choice).toBe(`<mc:Choice Requires="x">${template.replace("BOX", BOX)}</mc:Choice>`);
  });

  it("give a table its new row in both branches", async () => {
    const { opened, element, reread } = await open(tableXml([["a"]]), tableXml([["a"]]));
    editTableStructure(opened, 0, element.id, { kind: "insert-row", index: 0 });
    const { choice, fallback } = reread();
    expect([choice, fallback].map((branch) => findElements(branch, "a:tr").length)).toEqual([2, 2]);
  });

  it("are only refused if they are impossible in both branches", async () => {
    const { slide, element } = await open(shapeXml(), pictureXml("rId9"));
    const only = (rewrite: (xml: string) => string) => (xml: string) =>
      xml.startsWith("<p:pic") ? rewrite(xml) : null;
    const [idle, repoint] = [only((xml) => xml), only((xml) => xml.replace("rId9", "rId8"))];
    expect([foldElement(slide, element, idle), foldElement(slide, element, repoint)]).toEqual([false, true]);
  });
});
