import { describe, expect, it } from "vitest";
import { copyElementData } from "../../../file/index.ts";
import { shapeXml, TINY_PNG } from "../../../testing/index.ts";
import { applyOps, batchRefusal } from "../../testing/apply-ops.ts";

const DECK = { slides: [shapeXml({ id: 2 }), shapeXml({ id: 2 })] };
const target = { slide: 0 };
const offset = { x: 10, y: 20, cx: 300, cy: 400 };
const shape = { op: "addElement", target, offset, kind: "rect" };
const picture = { op: "addPicture", target, offset, bytes: TINY_PNG, ext: "png" };
const media = { op: "addMedia", target, offset, bytes: TINY_PNG, kind: "audio", ext: "mp4" };
const crop = { l: 0.25, t: 0, r: 0, b: 0.5 };

async function added(...ops: unknown[]) {
  return (await applyOps(DECK, ...ops)).reopened.deck.slides[0]?.elements.at(-1);
}

describe("addElement", () => {
  const paragraphs = [{ runs: [{ text: "Hi" }] }];
  const link = { kind: "url", url: "https://a.test/" };

  it("shows new text at once in the font that it inherits", async () => {
    const { opened } = await applyOps(DECK, { ...shape, paragraphs });
    expect(opened.deck.slides[0]?.elements.at(-1)).toMatchObject({
      text: { paragraphs: [{ runs: [{ fontFamily: "Calibri" }] }] },
    });
  });

  it.each([
    [{ kind: "textbox" }, { name: "TextBox 3", transform: { offset } }],
    [
      { kind: "ellipse", paragraphs, fill: "c00000" },
      { fill: { color: "#C00000" }, text: { anchor: "middle" } },
    ],
    [
      { paragraphs: [{ runs: [{ text: "a", color: "#C00000" }, { text: "b" }] }], fill: "#102030" },
      { text: { paragraphs: [{ runs: [{ color: "#C00000" }, { color: "#FFFFFF" }] }] } },
    ],
    [{ paragraphs, bodyPr: { anchor: "t", wrap: "none" } }, { text: { anchor: "top", wrap: false } }],
    [{ stroke: "#C00000" }, { stroke: { width: 9525 } }],
    [{ stroke: { color: "#C00000" } }, { stroke: { width: 9525 } }],
    [{ stroke: { color: "#C00000", widthEmu: 25400 } }, { stroke: { width: 25400 } }],
    [{ kind: "lineArrow" }, { stroke: { width: 12700, tailEnd: { type: "triangle" } } }],
    [{ kind: "freeform", customGeometry: { path: "M 0 0 L 1 1" } }, { customGeometry: { path: expect.any(String) } }],
    [
      { paragraphs: [{ runs: [{ text: "a" }], bullet: "none" }] },
      { text: { paragraphs: [{ bullet: { type: "none" } }] } },
    ],
    [
      { paragraphs: [{ runs: [{ text: "a", fontFamily: "Arial", eaFont: "SimSun" }], lineHeight: 120 }] },
      { text: { paragraphs: [{ lineHeight: 120, runs: [{ latinFont: "Arial", eaFont: "SimSun" }] }] } },
    ],
    [
      { bodyPr: { wrap: false, vert: "eaVert", autofit: "shrink", insets: { l: 5 } } },
      { text: { wrap: false, vert: "eaVert", autofit: "shrink", insets: { l: 5, r: 91440 } } },
    ],
    [
      {
        fill: {
          stops: [
            { pos: 0, color: "#FF0000" },
            { pos: 1, color: "#0000FF" },
          ],
        },
      },
      { fill: { type: "gradient" } },
    ],
    [
      { kind: "lineArrow", stroke: { color: "#C00000", widthEmu: 5, dash: "dash" } },
      { stroke: { dash: "dash", tailEnd: { type: "triangle" } } },
    ],
    [
      { paragraphs: [{ runs: [{ text: "a", link }], bullet: "char", bulletChar: "-", lineSpacingPct: 150 }] },
      { text: { paragraphs: [{ runs: [{ hyperlink: link.url }], bullet: { char: "-" }, lineHeight: 150 }] } },
    ],
  ])("builds %j", async (fields, expected) => {
    expect(await added({ ...shape, ...fields })).toMatchObject(expected);
  });
});

describe("pictures and clips", () => {
  it("names, describes and crops a new picture", async () => {
    const fields = { name: "Logo", descr: "Alt", srcRect: crop };
    expect(await added({ ...picture, ...fields, ext: "TIFF" })).toMatchObject(fields);
    expect(await added({ ...picture, srcRect: { l: 0, t: 0, r: 0, b: 0 } })).not.toHaveProperty("srcRect");
  });

  it.each([
    [{}, undefined],
    [{ keepSrcRect: true }, crop],
    [{ srcRect: { ...crop, l: 0.1 } }, { ...crop, l: 0.1 }],
  ])("replaces a picture's image with %j", async (fields, srcRect) => {
    const replace = { op: "replacePicture", target: { slide: 0, el: "@p" }, bytes: Uint8Array.of(1), ext: "gif" };
    const replaced = await added({ ...picture, srcRect: crop, clientRef: "p" }, { ...replace, ...fields });
    expect(replaced).toMatchObject({ mediaRef: expect.stringMatching(/\.gif$/) });
    expect(replaced?.type === "picture" && replaced.srcRect).toEqual(srcRect);
  });

  it("reports a clip's element and part", async () => {
    const { result, opened } = await applyOps(DECK, media);
    const mediaPath = expect.stringMatching(/^ppt\/media\/.*\.mp4$/);
    expect(result).toMatchObject([{ created: [opened.deck.slides[0]?.elements[1]?.id], after: { mediaPath } }]);
  });
});

it("pastes copied elements, shifted, with their images", async () => {
  const { saved, reopened } = await applyOps(DECK, picture);
  const slide = reopened.deck.slides[0]!;
  const items = slide.elements.map((element) => copyElementData(reopened, slide, element));
  const pasted = await applyOps(saved, { op: "pasteElements", target: { slide: 1 }, items, dx: 5, dy: 6 });
  const elements = pasted.opened.deck.slides[1]!.elements.slice(1);
  expect(pasted.result[0]?.created).toEqual(elements.map(({ id }) => id));
  expect(elements[1]).toMatchObject({ mediaRef: "ppt/media/image1.png", transform: { offset: { x: 15, y: 26 } } });
});

it("pastes a picture whose image the deck no longer has, as after a cut", async () => {
  const { reopened: source } = await applyOps(DECK, picture);
  const slide = source.deck.slides[0]!;
  const items = slide.elements.map((element) => copyElementData(source, slide, element));
  const { reopened } = await applyOps(DECK, { op: "pasteElements", target: { slide: 1 }, items, dx: 0, dy: 0 });
  expect(reopened.archive.readBytes("ppt/media/image1.png")).toEqual(source.archive.readBytes("ppt/media/image1.png"));
});

it.each([
  [{ ...shape, stroke: { widthEmu: 100 } }, 'needs "stroke": "#RRGGBB" for a hairline outline'],
  [{ ...shape, customGeometry: { path: "M 0 0" } }, 'customGeometry requires kind:"freeform".'],
  [{ ...shape, kind: "circle" }, 'kind "circle" is neither "textbox" nor a preset geometry name'],
  [{ ...shape, kind: "line", offset: { ...offset, cy: -1 } }, "offset.cx and offset.cy must not be negative"],
  [{ ...shape, kind: "freeform" }, "Error: customGeometry must be a path object"],
  [{ ...shape, bodyPr: { anchor: "middle" } }, "bodyPr.anchor is not valid"],
  [{ ...picture, bytes: new Uint8Array() }, 'op "addPicture" needs "bytes": non-empty image/media bytes.'],
  [{ ...picture, ext: "svg" }, 'unsupported image format ".svg" (png/jpg/jpeg/gif/bmp/webp/tif supported).'],
  [{ ...picture, srcRect: [] }, "srcRect must be fractions {l,t,r,b}."],
  [{ ...picture, srcRect: { ...crop, t: 1 } }, "srcRect fractions must be finite values in [0,1)."],
  [{ ...picture, srcRect: { ...crop, r: 0.75 } }, "srcRect cannot crop the entire image."],
  [{ ...media, kind: "film" }, 'op "addMedia" needs kind:"video" or kind:"audio".'],
  [{ ...media, ext: "flac" }, 'op "addMedia": unsupported flac media.'],
  [{ ...picture, op: "replacePicture", target: { slide: 0, el: "e_2" } }, 'is not a picture or the format ".png"'],
  [{ op: "pasteElements", target, items: [{}], dx: "10", dy: 0 }, 'needs "dx"/"dy" (EMU offsets).'],
])("refuses a bad insertion (%#)", async (op, message) => {
  expect(await batchRefusal(DECK, op)).toContain(message);
});
