import { describe, expect, it } from "vitest";
import {
  buildDeck,
  comparePackages,
  corpusDecks,
  NO_DIFFERENCE,
  newPackageProblems,
  shapeXml,
  TINY_PNG,
} from "../../../testing/index.ts";
import {
  addElement,
  addPicture,
  appendRawElements,
  buildGrpSpXml,
  buildTableXml,
  calcBoundingBox,
  cropOfPhoto,
  deleteElement,
  elementDurableId,
  materializeSlide,
  type NewElementSpec,
  nextCNvPrId,
  openPptx,
  patchSlideXml,
  replacePictureBytes,
  savePptx,
} from "../../index.ts";

const offset = { x: 10, y: 20, cx: 1000, cy: 400 };
const AWKWARD = `<a> & "b" $& $1 $'`;
const paragraphs = [{ runs: [{ text: AWKWARD }] }];

async function open(parts = {}) {
  const file = buildDeck({ slides: [shapeXml({ id: 7 })], parts });
  const opened = await openPptx(file);
  return { file, opened, slide: opened.deck.slides[0]! };
}

describe("addElement", () => {
  it.each<[Omit<NewElementSpec, "offset">, string]>([
    [{ kind: "textbox", paragraphs }, '<a:bodyPr wrap="square" rtlCol="0"/>'],
    [{ kind: "ellipse", paragraphs, fillColor: "#33669980" }, 'rtlCol="0" anchor="ctr"/>'],
    [
      {
        kind: "roundRect",
        paragraphs,
        stroke: { color: "#FF0000", widthEmu: 9525.5 },
        bodyPr: { wrap: "none", anchor: "b", insetsEmu: { l: 0, t: 1, r: 2, b: 3 } },
      },
      '<a:bodyPr wrap="none" rtlCol="0" lIns="0" tIns="1" rIns="2" bIns="3" anchor="b"/>',
    ],
    [{ kind: "freeform", paragraphs, customGeometry: { path: "M 0 0 L 1 1 L 0 1 Z" } }, 'name="Shape 8"'],
    [{ kind: "constructor", paragraphs }, '<a:prstGeom prst="constructor">'],
    [{ kind: "line", stroke: { color: "#00FF00", widthEmu: 1e9 } }, '<a:ln w="20116800"'],
    [{ kind: "lineArrowDouble" }, '<a:ln w="12700" cap="flat">'],
    [{ kind: "lineBent", stroke: { color: "#00FF00", widthEmu: 100 } }, 'name="Elbow Connector 8"'],
  ])("builds %j as the model says", async (spec, fragment) => {
    const { opened, slide } = await open();
    const added = addElement(slide, { ...spec, offset });
    const { id: _, anchor, ...model } = added;
    expect(anchor.originalXml).toContain(fragment);
    expect(patchSlideXml(slide).replace(anchor.originalXml, "")).toBe(slide.originalXml);
    const read = materializeSlide(opened, 0)!.elements[1]!;
    expect(read).toMatchObject(model);
    expect(elementDurableId(read)).toBe(elementDurableId(added));
  });

  it("a refused element doesn't change the slide", async () => {
    const { slide } = await open();
    const stroke = { color: "#00000080", widthEmu: 1 };
    for (const kind of ["rect", "line"]) expect(() => addElement(slide, { kind, offset, stroke })).toThrow("#RRGGBB");
    expect([slide.elements.length, slide.structureDirty]).toEqual([1, undefined]);
  });

  it("never uses an id again, not even that of a removed element", async () => {
    const { opened, slide } = await open();
    deleteElement(opened, slide, slide.elements[0]!.id);
    expect(nextCNvPrId(slide)).toBe(8);
    addElement(slide, { kind: "rect", offset });
    expect(nextCNvPrId(slide)).toBe(9);
  });
});

it("builds a table of equal cells", async () => {
  const { opened, slide } = await open();
  const table = appendRawElements(opened, 0, [buildTableXml(slide, { rows: 2.7, cols: 3, offset })])!.slide.elements[1];
  expect(table).toMatchObject({
    type: "table",
    colWidths: [333, 333, 333],
    rowHeights: [200, 200],
    transform: { offset },
  });
});

it("builds a group whose children stay where they are", async () => {
  const { opened, slide } = await open();
  const frames = [
    { x: 0, y: 0, cx: 100, cy: 100 },
    { x: 50, y: 80, cx: 100, cy: 40 },
  ];
  const children = frames.map((frame) => addElement(slide, { kind: "rect", offset: frame }));
  const xml = buildGrpSpXml(slide, calcBoundingBox(children), children.map((c) => c.anchor.originalXml).join(""));
  const box = { x: 0, y: 0, cx: 150, cy: 120 };
  expect(appendRawElements(opened, 0, [xml])!.slide.elements[3]).toMatchObject({
    name: "Group 10",
    transform: { offset: box },
    childOffset: box,
    children: frames.map((frame) => ({ transform: { offset: frame } })),
  });
});

/** The beginning of a JPEG with the orientation of the camera. */
function orientedPhoto(orientation: number): Uint8Array {
  const exif = `4578696600004d4d002a0000000800010112000300000001000${orientation}0000`;
  return Buffer.from(`ffd8ffe1001e${exif}ffd9`, "hex");
}

describe("addPicture", () => {
  it("stores an image once, under the next number, and reads back", async () => {
    const { file, opened, slide } = await open({ "ppt/media/image7.jpeg": TINY_PNG, "ppt/media/Image9.png": "x" });
    const spec = { bytes: TINY_PNG, ext: "GIF", offset };
    const first = addPicture(opened, slide, { ...spec, name: `${AWKWARD}\ud800`, descr: AWKWARD })!;
    const second = addPicture(opened, slide, { ...spec, descr: "" })!;
    expect([first.mediaRef, second.mediaRef]).toEqual(["ppt/media/image10.gif", "ppt/media/image10.gif"]);
    expect(second.anchor.originalXml).toMatch(/name="Picture 9">.*r:embed="rId3"/);
    const saved = await savePptx(opened);
    expect(await newPackageProblems(file, saved)).toEqual([]);
    const read = (await openPptx(saved)).deck.slides[0]!.elements[1];
    expect(read).toMatchObject({ name: AWKWARD, descr: AWKWARD, mediaRef: first.mediaRef, transform: { offset } });
  });

  it("writes the picture's frame, and an image name that also differs from others if case is ignored", async () => {
    const { opened, slide } = await open({ "ppt/media/Image1.PNG": "x" });
    const picture = addPicture(opened, slide, { bytes: TINY_PNG, ext: "png", offset: { ...offset, x: 10.5 } })!;
    expect(picture.mediaRef).toBe("ppt/media/image2.png");
    expect(picture.anchor.originalXml).toContain('<a:off x="11" y="20"/>');
  });

  /** The visible sides of the first row and the first column of the stored pixels, by orientation. */
  it.each([
    [1, "tl"],
    [2, "tr"],
    [3, "br"],
    [4, "bl"],
    [5, "lt"],
    [6, "rt"],
    [7, "rb"],
    [8, "lb"],
  ])("rotates a photo with the orientation %i", async (orientation, sides) => {
    const [row = "", column = ""] = sides;
    const { opened, slide } = await open();
    const bytes = orientedPhoto(orientation);
    const { transform } = addPicture(opened, slide, { bytes, ext: "jpg", offset })!;
    const turned = (side: number) => "trbl"[(side + transform.rot / 5_400_000) % 4];
    expect([turned(0), turned(transform.flipH ? 1 : 3)]).toEqual([row, column]);
    const { x, y, cx, cy } = transform.offset;
    expect([x + cx / 2, y + cy / 2, cx]).toEqual([510, 220, "tb".includes(row) ? 1000 : 400]);
    expect(cropOfPhoto(bytes, { [row]: 0.2, [column]: 0.1 })).toEqual({ t: 0.2, l: 0.1, r: 0, b: 0 });
  });

  it("a photo that replaces another one stays in its frame", async () => {
    const { opened, slide } = await open();
    const { id } = addPicture(opened, slide, { bytes: orientedPhoto(6), ext: "jpg", offset })!;
    replacePictureBytes(opened, slide, id, TINY_PNG, "png");
    const read = (await openPptx(await savePptx(opened))).deck.slides[0]!.elements[1];
    expect(read?.transform).toEqual({ offset, rot: 0, flipH: false, flipV: false });
  });

  it.each(["svg", ".png", "", "constructor"])("changes nothing for the extension %j", async (ext) => {
    const { file, opened, slide } = await open();
    expect(addPicture(opened, slide, { bytes: TINY_PNG, ext, offset })).toBeNull();
    expect(comparePackages(file, await savePptx(opened))).toEqual(NO_DIFFERENCE);
  });
});

it.skipIf(corpusDecks().length === 0)("adds to real slides and removes again", { timeout: 120_000 }, async () => {
  for (const { name, bytes } of corpusDecks()) {
    const opened = await openPptx(bytes).catch(() => undefined);
    const slide = opened?.deck.slides[0];
    if (!opened || !slide) continue;
    const before = opened.archive.clone();
    const shape = addElement(slide, { kind: "ellipse", offset, paragraphs });
    const picture = addPicture(opened, slide, { bytes: Uint8Array.of(1, 2, 3), ext: "png", offset })!;
    const fresh = materializeSlide(opened, 0)!;
    const added = fresh.elements.slice(-2);
    expect(added, name).toMatchObject([{ text: { paragraphs } }, { mediaRef: picture.mediaRef }]);
    expect(added.map(elementDurableId), name).toEqual([shape, picture].map(elementDurableId));
    for (const { id } of added) deleteElement(opened, fresh, id);
    expect(patchSlideXml(fresh), name).toBe(slide.originalXml);
    expect(opened.archive.has(picture.mediaRef), name).toBe(false);
    expect(opened.archive.readRels(slide.path), name).toEqual(before.readRels(slide.path));
  }
});
