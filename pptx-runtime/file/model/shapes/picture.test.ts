import { expect, test } from "vitest";
import { buildDeck, shapeXml } from "../../../testing/index.ts";
import { openPptx } from "../../index.ts";

interface PictureParts {
  nvPr?: string;
  blip?: string;
  crop?: string;
  spPr?: string;
}

const PLACEHOLDER = '<p:ph type="pic" idx="5"/>';
const RING = '<a:ln w="5"><a:solidFill><a:srgbClr val="0000FF"/></a:solidFill></a:ln>';
const INHERITED = {
  stroke: { fill: { type: "solid", color: "#0000FF" }, width: 5 },
  transform: { offset: { x: 1, y: 2, cx: 3, cy: 4 }, rot: 0, flipH: false, flipV: false },
};

async function readPicture({ nvPr = "", blip = "", crop = "", spPr = "" }: PictureParts) {
  const shapes =
    `<p:pic><p:nvPicPr><p:cNvPr id="2" descr=""/><p:nvPr>${nvPr}</p:nvPr></p:nvPicPr>` +
    `<p:blipFill><a:blip r:embed="img">${blip}</a:blip>${crop}</p:blipFill><p:spPr>${spPr}</p:spPr></p:pic>`;
  const rels = [
    { id: "img", type: "image", target: "../media/a.png" },
    { id: "film", type: "video", target: "../media/a.mp4" },
    { id: "web", type: "audio", target: "https://example.com/a.mp3", external: true },
  ];
  const layouts = [
    { shapes: shapeXml({ placeholder: 'type="pic" idx="5"', box: [1, 2, 3, 4], preset: "ellipse", properties: RING }) },
  ];
  return (await openPptx(buildDeck({ slides: [{ shapes, rels }], layouts }))).deck.slides[0]?.elements[0];
}

test.each<[PictureParts, object]>([
  [{ crop: '<a:srcRect l="10000" b="-5000"/>' }, { srcRect: { l: 0.1, t: 0, r: 0, b: -0.05 } }],
  [{ crop: '<a:srcRect l="0"/>', blip: '<a:alphaModFix amt="100000"/>', spPr: "<a:ln><a:noFill/></a:ln>" }, {}],
  [{ blip: '<a:alphaModFix amt="50000"/>' }, { opacity: 0.5 }],
  [{ spPr: '<a:effectLst><a:softEdge rad="0"/></a:effectLst>' }, { softEdge: 0 }],
  [
    { spPr: '<a:prstGeom prst="roundRect"><a:avLst><a:gd name="adj" fmla="val 7"/></a:avLst></a:prstGeom>' },
    { presetGeometry: "roundRect", adjust: { adj: 7 } },
  ],
  [{ nvPr: PLACEHOLDER }, { ...INHERITED, presetGeometry: "ellipse" }],
  [{ nvPr: PLACEHOLDER, spPr: '<a:prstGeom prst="rect"/>' }, INHERITED],
  [
    {
      nvPr: PLACEHOLDER,
      spPr: '<a:custGeom><a:pathLst><a:path><a:lnTo><a:pt x="3" y="1"/></a:lnTo></a:path></a:pathLst></a:custGeom>',
    },
    { ...INHERITED, customGeometry: { path: "L 1 0.25" } },
  ],
  [
    { nvPr: '<a:audioFile r:link="web"/><a:videoFile r:link="film"/>' },
    { media: { kind: "video", target: "ppt/media/a.mp4" } },
  ],
  [
    { nvPr: '<a:audioFile r:link="web"/>' },
    { media: { kind: "audio", target: "https://example.com/a.mp3", external: true } },
  ],
  [{ nvPr: '<a:audioFile r:link="lost"/>' }, { media: { kind: "audio" } }],
])("reads %j", async (parts, expected) => {
  expect(await readPicture(parts)).toStrictEqual({
    id: expect.stringMatching(/^pic_/),
    type: "picture",
    anchor: expect.anything(),
    transform: expect.anything(),
    mediaRef: "ppt/media/a.png",
    ...expected,
  });
});
