import { describe, expect, it } from "vitest";
import { buildDeck, groupXml, pictureXml, shapeXml, solidFillXml, tableXml } from "../../testing/index.ts";
import {
  appendRawElements,
  deleteElement,
  elementDurableId,
  elementIsDirty,
  foldElement,
  materializeSlide,
  modelStrokeToPatch,
  openPptx,
  patchedElementXml,
  patchSlideXml,
  reorderElement,
  type ShapeElement,
  type StrokePatch,
  strokePatchToModel,
  type ZOrderMove,
} from "../index.ts";

async function open(...shapes: string[]) {
  const opened = await openPptx(buildDeck({ slides: [{ shapes }] }));
  return { opened, slide: opened.deck.slides[0]! };
}

const shapes = ["a", "b", "c"].map((name, index) => shapeXml({ id: index + 2, name }));
const unstamped = (xml: string) => xml.replace(/><a:extLst.*?<\/p:cNvPr>/, "/>");

describe("regeneration", () => {
  it("writes every flagged property, keeps the durable id and can be repeated", async () => {
    const line = `<a:ln w="1" cmpd="dbl">${solidFillXml("000000")}<a:prstDash val="dash"/></a:ln>`;
    const { opened, slide } = await open(shapeXml({ text: "old", properties: line }));
    const shape = slide.elements[0] as ShapeElement;
    const paragraph = shape.text!.paragraphs[0]!;
    paragraph.runs[0]!.text = "<$&>";
    Object.assign(paragraph, { align: "right", pPrExplicit: { align: true } });
    shape.transform.rot = 60000;
    shape.fill = { type: "solid", color: "#112233" };
    shape.stroke = strokePatchToModel({ color: "#FF0000", widthEmu: 12700 });
    Object.assign(shape, {
      dirty: true,
      dirtyPPr: { align: true },
      dirtyTransform: true,
      dirtyFill: true,
      dirtyStroke: true,
    });

    expect(patchedElementXml(shape)).toBe(patchedElementXml(shape));
    const fresh = materializeSlide(opened, 0)!.elements[0] as ShapeElement;
    expect([fresh.transform, fresh.fill, fresh.stroke]).toEqual([shape.transform, shape.fill, shape.stroke]);
    expect(fresh.text?.paragraphs).toMatchObject([{ align: "right", runs: [{ text: "<$&>" }] }]);
    expect([elementDurableId(fresh), elementIsDirty(fresh)]).toEqual([elementDurableId(shape), false]);
  });

  it("an element whose changed fields don't apply to it only gets its durable id", async () => {
    const { slide } = await open(pictureXml("rId9"), shapeXml({ properties: solidFillXml("123456") }));
    for (const element of slide.elements) {
      const source = element.anchor.originalXml;
      Object.assign(element, { dirtyFill: true, fill: { type: "pattern" } });
      expect(patchedElementXml(element)).not.toBe(source);
      expect(unstamped(patchedElementXml(element))).toBe(source);
    }
  });

  it("moving a table doesn't change the hidden group around it", async () => {
    const hidden = groupXml([tableXml([["a"]])], { id: 5 }).replace("<p:cNvPr", '<p:cNvPr hidden="1"');
    const group = (await open(hidden)).slide.elements[0]!;
    group.dirtyTransform = true;
    expect(unstamped(patchedElementXml(group))).toBe(hidden);
  });

  it("writes pending changes into the source XML, unless the edit is refused", async () => {
    const { slide } = await open(shapeXml());
    const shape = slide.elements[0]!;
    shape.transform.rot = 5;
    shape.dirtyTransform = true;
    expect([foldElement(slide, shape, () => null), elementIsDirty(shape)]).toEqual([false, true]);
    expect(foldElement(slide, shape, (xml) => xml.replace('"rect"', '"ellipse"'))).toBe(true);
    expect([elementIsDirty(shape), slide.structureDirty]).toEqual([false, true]);
    expect(shape.anchor.originalXml).toMatch(/rot="5".*ellipse/);
  });

  it.each<StrokePatch>([
    { color: "#FF0000", widthEmu: 12700, dash: "solid", compound: "sng" },
    {
      color: "#000001",
      widthEmu: 0,
      dash: "dot",
      compound: "tri",
      cap: "rnd",
      join: "bevel",
      gradient: { stops: [{ pos: 0, color: "#000001" }], angle: 5400000 },
    },
  ])("carries the stroke %j through the model", (patch) => {
    expect(modelStrokeToPatch(strokePatchToModel(patch))).toStrictEqual(patch);
  });
});

describe("the element list", () => {
  it.each<[number, ZOrderMove, string]>([
    [0, "front", "bca"],
    [2, "back", "cab"],
    [0, "forward", "bac"],
    [2, "backward", "acb"],
    [2, "forward", "abc"],
    [0, "back", "abc"],
    [0, "backward", "abc"],
  ])("moves element %i %s", async (index, dir, order) => {
    const { opened, slide } = await open(...shapes);
    expect(reorderElement(slide, slide.elements[index]!.id, dir)).toBe(order !== "abc");
    const names = materializeSlide(opened, 0)!.elements.map(({ name }) => name);
    expect(names.join("")).toBe(order);
  });

  it("appends raw XML and names the elements read from it", async () => {
    const { opened } = await open(shapeXml({ id: 9 }));
    expect([appendRawElements(opened, 0, []), appendRawElements(opened, 1, shapes)]).toEqual([null, null]);
    const { slide, elementIds } = appendRawElements(opened, 0, [shapes.join("")])!;
    expect(elementIds.map((id) => slide.elements.find((element) => element.id === id)?.name)).toEqual(["a", "b", "c"]);
    expect(opened.deck.slides[0]).toBe(slide);
  });

  it.each([0, 1])("keeps the ink that follows deleted element %i", async (index) => {
    const { opened, slide } = await open(shapes.join('<p:contentPart r:id="rId5"/>'));
    const records = [...slide.elements];
    const before = structuredClone(records);
    expect(deleteElement(opened, slide, slide.elements[index]!.id)).toBe(true);
    expect(patchSlideXml(slide)).toBe(slide.originalXml.replace(shapes[index]!, ""));
    expect(records).toEqual(before);
  });
});
