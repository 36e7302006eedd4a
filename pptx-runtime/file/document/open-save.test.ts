import { unzipSync } from "fflate";
import { describe, expect, test } from "vitest";
import {
  buildDeck,
  comparePackages,
  type DeckDescription,
  NO_DIFFERENCE,
  shapeXml,
  TINY_PNG,
  unzipParts,
  zipParts,
} from "../../testing/index.ts";
import { commitSaved, isUnread, openPptx, patchSlideXml, reparseDeck, savePptx, slideIsDirty } from "../index.ts";

const FIRST_SLIDE = "ppt/slides/slide1.xml";
const GAP = '\n<p:sp/> <p:contentPart r:id="rId9"/><!-- <p:sp> -->\n';
const neighbour = shapeXml({ id: 3, text: "邻居 &amp; neighbour" });
const file = buildDeck({
  slides: [shapeXml({ text: "edited" }) + GAP + neighbour, shapeXml()],
  parts: { "ppt/media/a.PNG": TINY_PNG, "ppt/fonts/a.fntdata": "font ".repeat(50), "custom/unknown": "" },
});

async function openEdited() {
  const opened = await openPptx(file);
  const slide = opened.deck.slides[0]!;
  const element = slide.elements[0]!;
  element.transform.offset.x = 4242;
  element.dirtyTransform = true;
  return { opened, slide, element };
}

describe("saving", () => {
  test("an unchanged deck keeps every part, and stores only what is compressed already", async () => {
    const saved = await savePptx(await openPptx(file));
    expect(comparePackages(file, saved)).toEqual(NO_DIFFERENCE);
    const methods = new Map<string, number>();
    unzipSync(saved, { filter: ({ name, compression }) => !methods.set(name, compression) });
    expect(["ppt/media/a.PNG", "ppt/fonts/a.fntdata", FIRST_SLIDE].map((path) => methods.get(path))).toEqual([0, 8, 8]);
  });

  test("an edit changes its element alone, and the slide stays dirty", async () => {
    const { opened, slide } = await openEdited();
    const saved = await savePptx(opened);
    expect(comparePackages(file, saved)).toEqual({ ...NO_DIFFERENCE, changed: [FIRST_SLIDE] });
    const text = new TextDecoder().decode(unzipParts(saved).get(FIRST_SLIDE));
    expect(text).toContain('x="4242"');
    expect(text).toContain(GAP + neighbour + slide.bodySuffix);
    expect(slideIsDirty(slide)).toBe(true);
  });

  test("if a change was taken back, the slide is saved unchanged", async () => {
    const { opened, element } = await openEdited();
    element.dirtyTransform = false;
    expect(comparePackages(file, await savePptx(opened))).toEqual(NO_DIFFERENCE);
  });

  test("after a commit, the model and the archive have the same XML, even if it contains new random ids", async () => {
    const { opened, slide, element } = await openEdited();
    if (element.type !== "text" && element.type !== "shape") throw new Error("expected a shape");
    const paragraph = element.text!.paragraphs[0]!;
    paragraph.runs.push({ ...paragraph.runs[0]!, text: "1", field: "slidenum" });
    element.dirty = true;
    const cleanBytes = opened.archive.readBytes("ppt/slides/slide2.xml");

    commitSaved(opened);
    expect(slideIsDirty(slide)).toBe(false);
    expect(slide.originalXml).toContain("<a:fld");
    expect(opened.archive.readText(FIRST_SLIDE)).toBe(slide.originalXml);
    expect(patchSlideXml(slide)).toBe(slide.originalXml);
    expect(opened.archive.readBytes("ppt/slides/slide2.xml")).toBe(cleanBytes);

    const reread = reparseDeck(opened).deck.slides[0]!.elements[0]!;
    expect(reread.transform.offset.x).toBe(4242);
    expect(reread.id).not.toBe(element.id);
  });
});

test("a slide is only parsed when its fields are read, from its XML at the time of opening", async () => {
  const shapes = [shapeXml({ id: 2, text: "a" }), shapeXml({ id: 3, text: "b" })];
  const bytes = buildDeck({ slides: Array.from({ length: 4 }, () => ({ shapes })) });
  const opened = await openPptx(bytes);
  const [first, second, third, last] = opened.deck.slides;
  expect(comparePackages(bytes, await savePptx(opened))).toEqual(NO_DIFFERENCE);
  opened.archive.writeText(third!.path, "<p:sld/>");
  expect([first, second, third, last].map((slide) => isUnread(slide!))).toEqual([false, true, true, true]);

  const withoutIds = (slide: object) => JSON.parse(JSON.stringify(slide, (key, value) => (key === "id" ? 0 : value)));
  for (const slide of [{ ...second! }, third!, second!]) {
    expect(withoutIds({ ...slide, path: "" })).toEqual(withoutIds({ ...first!, path: "" }));
    expect(Object.keys(slide)).toEqual(Object.keys(first!));
  }
  last!.elements[0]!.dirtyTransform = true;
  expect(opened.deck.slides.map(slideIsDirty)).toEqual([false, false, false, true]);
});

describe("bad input", () => {
  const withPart = (path: string, content: string | null) => buildDeck({ parts: { [path]: content } });
  const withShapes = (shapes: string) => buildDeck({ slides: [shapeXml(), shapes] });

  test.each<[string, Uint8Array, string | RegExp]>([
    ["no archive", new TextEncoder().encode("plain text"), /^zip: /],
    ["an archive cut short", file.subarray(0, file.length / 2), /^zip: /],
    ["a name that climbs out", zipParts({ "../evil.xml": "<a/>" }), /\.\.\/evil\.xml/],
    ["no presentation", withPart("ppt/presentation.xml", null), "pptx: missing ppt/presentation.xml"],
    ["another root", withPart("ppt/presentation.xml", "<w:document/>"), "pptx: malformed presentation.xml"],
    ["a broken presentation", withPart("ppt/presentation.xml", "<p:presentation>"), /^xml: /],
    ["a broken theme", withPart("ppt/theme/theme1.xml", "<a:theme><a:x></a:theme>"), /^xml: /],
    ["broken relationships", withPart("ppt/slides/_rels/slide1.xml.rels", "<Relationships"), /^xml: /],
    ["an empty slide", withPart(FIRST_SLIDE, ""), "slide xml has no <p:spTree> element"],
    ["a slide cut short", withPart(FIRST_SLIDE, "<p:sld><p:spTree><p:sp>"), "slide xml: unterminated <p:spTree>"],
    ["a stray closing tag", withShapes("</p:sp>"), "unexpected closing tag </p:sp> at spTree level"],
    ["a reference to no character", withShapes(shapeXml({ text: "&#x110000;" })), /^xml: /],
    ["endless nesting", withShapes("<p:grpSp>".repeat(20000) + "</p:grpSp>".repeat(20000)), /nested too deeply/],
  ])("%s fails with a coded error", async (_, bytes, message) => {
    const opening = openPptx(bytes);
    await expect(opening).rejects.toThrow(message);
    await expect(opening).rejects.toHaveProperty("code");
  });

  test.each<[string, DeckDescription["parts"], number]>([
    ["a missing slide", { [FIRST_SLIDE]: null }, 1],
    ["a missing theme", { "ppt/theme/theme1.xml": null }, 2],
    ["a missing layout", { "ppt/slideLayouts/slideLayout1.xml": null }, 2],
    ["a broken master", { "ppt/slideMasters/slideMaster1.xml": "<p:sldMaster><p:bg><p:bgPr></p:bg>" }, 2],
    ["a master's reference to no character", { "ppt/slideMasters/slideMaster1.xml": '<p:hf dt="&#x110000;"/>' }, 2],
  ])("a deck with %s still opens and saves", async (_, parts, slideCount) => {
    const bytes = buildDeck({ slides: [shapeXml(), shapeXml({ placeholder: 'type="title"', text: "x" })], parts });
    const opened = await openPptx(bytes);
    expect(opened.deck.slides).toHaveLength(slideCount);
    expect(comparePackages(bytes, await savePptx(opened))).toEqual(NO_DIFFERENCE);
  });
});
