import { describe, expect, it } from "vitest";
import { editSlide, groupXml, pictureXml, shapeXml, slideAt, TINY_PNG } from "../../../testing/index.ts";
import {
  type EffectsPatch,
  editPictureSrcRect,
  replacePictureBytes,
  setElementEffects,
  setElementFill,
  setElementImageFill,
  setElementTextAnchor,
  setElementTextBodyProps,
  setPictureOpacity,
  setShapeAdjustValues,
  setShapeCustomGeometry,
  setShapePresetGeometry,
  type TextBodyPatch,
} from "../index.ts";

const PNG = { bytes: TINY_PNG, ext: "png" };
const TRIANGLE = { path: "M 0 0 L 1 0 L 1 1 Z" };

describe("geometry", () => {
  it("changes a preset shape to a freeform and back, and also writes a move that wasn't stored yet", async () => {
    const { result, slide, opened, xml } = await editSlide(shapeXml(), ({ slide, id }) => {
      for (const element of slide.elements) Object.assign(element, { dirtyTransform: true }).transform.offset.x = 5;
      return [
        setShapeCustomGeometry(slide, id(), TRIANGLE),
        setShapeAdjustValues(slide, id(), { adj: 1 }),
        setShapePresetGeometry(slide, id(), "roundRect"),
        setShapeAdjustValues(slide, id(), { adj1: 1, adj2: 2 }),
        setShapeAdjustValues(slide, id(), { adj: 25000.6 }),
      ];
    });
    expect(result).toEqual([true, false, true, true, true]);
    expect(xml).toContain(
      '<a:prstGeom prst="roundRect"><a:avLst><a:gd name="adj" fmla="val 25001"/></a:avLst></a:prstGeom>',
    );
    expect(slide.elements[0]?.transform.offset.x).toBe(5);
    expect(slideAt(opened).elements[0]).not.toHaveProperty("customGeometry");
  });

  it("refuses bad names and values, and a placeholder that inherits its frame", async () => {
    const { result } = await editSlide(shapeXml() + shapeXml({ id: 3, placeholder: 'idx="1"' }), ({ slide, id }) => {
      expect(() => setShapeCustomGeometry(slide, "none", { path: "m 0 0" })).toThrow("absolute");
      const maps: Record<string, number>[] = [{}, { "a-b": 1 }, { adj: Number.NaN }];
      return [
        ...maps.map((adjust) => setShapeAdjustValues(slide, id(), adjust)),
        setShapePresetGeometry(slide, id(), "round-rect"),
        setShapePresetGeometry(slide, id(1), "rect"),
        slide.structureDirty ?? false,
      ];
    });
    expect(result).not.toContain(true);
  });
});

describe("text frame", () => {
  it.each<[string, TextBodyPatch, string, object]>([
    ["<a:bodyPr/>", { wrap: false }, '<a:bodyPr wrap="none"/>', { wrap: false }],
    [
      "<a:bodyPr/>",
      { insets: { l: 100.4, r: -5 } },
      '<a:bodyPr rIns="0" lIns="100"/>',
      { insets: { l: 100, t: 45720, r: 0, b: 45720 } },
    ],
    ['<a:bodyPr vert="vert"/>', { vert: "horz" }, "<a:bodyPr/>", {}],
    [
      '<a:bodyPr><a:prstTxWarp prst="textNoShape"/><a:normAutofit fontScale="50000"/></a:bodyPr>',
      { autofit: "shrink", vert: "eaVert" },
      '<a:bodyPr vert="eaVert"><a:prstTxWarp prst="textNoShape"/><a:normAutofit/></a:bodyPr>',
      { autofit: "shrink", vert: "eaVert" },
    ],
  ])("%s with %j", async (bodyPr, patch, written, text) => {
    const { xml, opened } = await editSlide(shapeXml({ text: "a", bodyPr }), ({ slide, id }) =>
      setElementTextBodyProps(slide, id(), patch),
    );
    expect(xml).toContain(written);
    expect(slideAt(opened).elements[0]).toMatchObject({ text });
    expect(slideAt(opened).elements[0]).not.toHaveProperty("text.fontScale");
  });

  it("writes the horizontal direction of a placeholder's text explicitly, since the layout may have another one", async () => {
    const body = shapeXml({ placeholder: 'type="body" idx="1"', text: "a", bodyPr: '<a:bodyPr vert="eaVert"/>' });
    const { xml } = await editSlide(body, ({ slide, id }) => setElementTextBodyProps(slide, id(), { vert: "horz" }));
    expect(xml).toContain('<a:bodyPr vert="horz"/>');
  });

  it("stores by how much a text was shrunk", async () => {
    const shrinkage = { fontScale: 0.85, lnSpcReduction: 0.1 };
    const { xml, opened } = await editSlide(shapeXml({ text: "a" }), ({ slide, id }) =>
      setElementTextBodyProps(slide, id(), { autofit: "shrink", shrinkage }),
    );
    expect(xml).toContain('<a:normAutofit fontScale="85000" lnSpcReduction="10000"/>');
    expect(slideAt(opened).elements[0]).toMatchObject({ text: { autofit: "shrink", ...shrinkage } });
  });

  it("sets the vertical alignment of a shape only if it has text", async () => {
    const shapes = shapeXml({ text: "a", bodyPr: '<a:bodyPr wrap="none" anchor="b"/>' }) + shapeXml({ id: 3 });
    const { xml, result } = await editSlide(shapes, ({ slide, id }) =>
      [0, 1].map((i) => setElementTextAnchor(slide, id(i), "middle")),
    );
    expect(result).toEqual([true, false]);
    expect(xml).toContain('<a:bodyPr anchor="ctr" wrap="none"/>');
  });
});

describe("effects", () => {
  const shadow = { color: "#000000", blurRad: 50800, dist: 38100, dirDeg: -90 };
  const list = (effects: string) => `<a:effectLst>${effects}</a:effectLst>`;
  const BLACK = '<a:srgbClr val="000000"/>';
  const LINE = "<a:ln><a:extLst/></a:ln>";

  it.each<[string, EffectsPatch, string]>([
    [
      list('<a:innerShdw dir="0"/>'),
      { shadow: { ...shadow, sx: 1, kyDeg: 2, algn: "b" } },
      list(
        `<a:outerShdw blurRad="50800" dist="38100" dir="16200000" ky="120000" algn="b" rotWithShape="0">${BLACK}</a:outerShdw>`,
      ),
    ],
    [
      "",
      { shadow: { color: "#00000080", blurRad: 0, dist: 0, dirDeg: 450, inner: true, sx: 1.2 } },
      list('<a:innerShdw dir="5400000"><a:srgbClr val="000000"><a:alpha val="50196"/></a:srgbClr></a:innerShdw>'),
    ],
    [
      list("<a:blur/><a:prstShdw/>"),
      { glow: { color: "000000", radius: 2.5 } },
      list(`<a:blur/><a:glow rad="3">${BLACK}</a:glow><a:prstShdw/>`),
    ],
    [
      "",
      { reflection: { blurRad: 0, startA: 0.5, endPos: 0.35, dist: 0 } },
      list(
        '<a:reflection stA="50000" endA="300" endPos="35000" dir="5400000" sy="-100000" algn="bl" rotWithShape="0"/>',
      ),
    ],
    [list('<a:softEdge rad="1"/>'), { softEdge: null }, ""],
    [`${LINE}<a:scene3d/>`, { softEdge: 0 }, `${LINE}${list('<a:softEdge rad="0"/>')}<a:scene3d/>`],
    ["<a:effectDag/>", { softEdge: 7 }, list('<a:softEdge rad="7"/>')],
  ])("%s with %j", async (properties, patch, written) => {
    const { xml } = await editSlide(shapeXml({ properties }), ({ slide, id }) => setElementEffects(slide, id(), patch));
    expect(xml).toContain(`</a:prstGeom>${written}</p:spPr>`);
  });

  it("the model has what was written, and a patch with an invalid colour changes nothing", async () => {
    const { opened } = await editSlide(shapeXml(), ({ slide, id }) => {
      setElementEffects(slide, id(), { shadow, softEdge: 3 });
      setElementEffects(slide, id(), { softEdge: null });
      expect(() => setElementEffects(slide, id(), { shadow: null, glow: { color: "red", radius: 1 } })).toThrow(
        "Invalid color",
      );
    });
    expect(slideAt(opened).elements[0]).toMatchObject({ shadow: { ...shadow, dirDeg: 270 } });
    expect(slideAt(opened).elements[0]).not.toHaveProperty("softEdge");
  });
});

describe("fills", () => {
  it("two fills with the same image share one part, which is deleted with the last of them", async () => {
    const shapes = shapeXml() + groupXml([shapeXml({ id: 4 })], { id: 3 });
    const { result, slide } = await editSlide(shapes, ({ opened, slide, id }) => {
      const path = setElementImageFill(opened, slide, id(), PNG) ?? "";
      const groupId = id(1);
      const kept = [setElementImageFill(opened, slide, id(1, 0), PNG, { groupId, tile: true }) === path];
      setElementFill(opened, slide, id(), "none");
      kept.push(opened.archive.has(path));
      setElementFill(opened, slide, id(1, 0), { stops: [{ pos: 0, color: "#FF0000" }], radial: true }, { groupId });
      return [...kept, opened.archive.has(path), setElementFill(opened, slide, groupId, "#FF0000")];
    });
    expect(result).toEqual([true, true, false, false]);
    expect(slide.elements).toMatchObject([{ fill: { type: "none" } }, { children: [{ fill: { path: "circle" } }] }]);
  });

  it.each([false, true])("the model of a new image fill is the same as after reopening, tiled: %s", async (tile) => {
    const { opened, slide } = await editSlide(shapeXml(), ({ opened, slide, id }) =>
      setElementImageFill(opened, slide, id(), PNG, { tile }),
    );
    const [edited, read] = [slideAt(opened), slide].map(
      ({ elements }) => elements[0]?.type === "shape" && elements[0].fill,
    );
    expect(edited).toEqual(read);
    expect(read).toMatchObject({ type: "image" });
  });
});

describe("pictures", () => {
  const svg = '<a:extLst><a:ext uri="u"><s:svgBlip xmlns:s="s" r:embed="rId3"/></a:ext></a:extLst>';
  const deck = {
    slides: [
      {
        shapes: pictureXml("rId2").replace('"rId2"/>', `"rId2" r:link="rId4">${svg}</a:blip><a:srcRect l="10000"/>`),
        rels: [
          { id: "rId2", type: "image", target: "../media/image1.png" },
          { id: "rId3", type: "image", target: "../media/image2.png" },
          { id: "rId4", type: "image", target: "https://example.com/a.png", external: true },
        ],
      },
    ],
    parts: { "ppt/media/image1.png": "old", "ppt/media/image2.png": "vector" },
  };

  it.each([false, true])("replaces the image and its alternatives, keeping the crop: %s", async (keepSrcRect) => {
    const { xml, opened } = await editSlide(deck, ({ opened, slide, id }) =>
      replacePictureBytes(opened, slide, id(), TINY_PNG, "png", { keepSrcRect }),
    );
    expect(xml).toContain('<a:blip r:embed="rId5"></a:blip>');
    expect(xml.includes("a:srcRect")).toBe(keepSrcRect);
    expect([...opened.archive.entries.keys()].filter((path) => path.includes("media"))).toEqual([
      "ppt/media/image3.png",
    ]);
  });

  it.each([
    [0.9995, undefined],
    [0.5, 0.5],
    [-1, 0],
  ])("opacity %d", async (opacity, stored) => {
    const { slide, opened } = await editSlide(deck, ({ slide, id }) =>
      [0.2, opacity].map((value) => setPictureOpacity(slide, id(), value)),
    );
    for (const [picture] of [slide.elements, slideAt(opened).elements])
      expect(picture?.type === "picture" && picture.opacity).toBe(stored);
  });

  it.each([
    [{ t: 0.25 }, '<a:srcRect t="25000"/>'],
    [{ l: 0 }, ""],
    [null, ""],
  ])("crop %j", async (crop, written) => {
    const { xml } = await editSlide(deck, ({ slide, id }) => editPictureSrcRect(slide, id(), crop));
    expect(xml).toContain(`</a:blip>${written}<a:stretch>`);
  });
});
