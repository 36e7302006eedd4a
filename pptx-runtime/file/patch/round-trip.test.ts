/**
 * Applies every kind of patch to whole decks. Each must only change its own elements, give the same result if repeated,
 * and be read back as intended.
 */
import { describe, expect, it } from "vitest";
import { findStartTag, parseXml, replaceElements } from "../../../ooxml/index.ts";
import { buildDeck, corpusDecks, groupXml, pictureXml, shapeXml, tableXml } from "../../testing/index.ts";
import {
  type OpenedPptx,
  openPptx,
  type ParagraphModel,
  paragraphsOf,
  parseSlideFromArchive,
  patchEditedTextXml,
  patchElementFill,
  patchElementPPr,
  patchElementStroke,
  patchElementXfrm,
  patchPictureSrcRect,
  patchSlideAdvanceTimeXml,
  patchSlideBackgroundXml,
  patchSlideHiddenXml,
  patchSlideShowMasterSpXml,
  patchSlideTransitionXml,
  patchTextElementXml,
  type RunModel,
  readSlideAdvanceTimeXml,
  readSlideHiddenXml,
  readSlideTransitionXml,
  rebuildTxBody,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
} from "../index.ts";

interface Edit {
  patch(xml: string): string;
  /** The fields that the element must have when it is read again. */
  meant: object;
}

interface Kind {
  /** The elements that the patch may change or add. */
  spans: readonly string[];
  edit(element: SlideElement): Edit | false;
}

const AWKWARD = `<&>"' $& $1 $$ 汉😀`;
const STOPS = [
  { pos: 0, color: "#112233" },
  { pos: 1, color: "#44556680" },
];

const isShape = (element: SlideElement): element is ShapeElement => element.type === "text" || element.type === "shape";
const isFillable = (element: SlideElement) => isShape(element) && !element.anchor.originalXml.startsWith("<p:cxnSp");

function editText(
  element: SlideElement,
  change: (paragraph: ParagraphModel) => ParagraphModel,
  patch: (element: ShapeElement, xml: string) => string,
  meant: (paragraph: ParagraphModel) => object,
): Edit | false {
  if (!isShape(element) || !element.text) return false;
  const paragraphs = element.text.paragraphs.map(change);
  const edited = { ...element, text: { ...element.text, paragraphs } };
  return { patch: (xml) => patch(edited, xml), meant: { text: { paragraphs: paragraphs.map(meant) } } };
}

function restyle(run: RunModel): RunModel {
  if (run.text.includes("\n")) return run;
  return { text: AWKWARD, bold: !run.bold, fontSize: 13.5, color: "#123456", fontFamily: `黑体 ${AWKWARD}` };
}

/** The properties of a run that must stay the same after writing. A line break has none of its own. */
function essentials({ runs }: ParagraphModel): object {
  const fields = ["text", "bold", "italic", "fontSize", "fontFamily", "field"] as const;
  return {
    runs: runs.map((run) => {
      if (run.text === "\n") return { text: "\n" };
      const stated = fields.filter((field) => run[field] !== undefined).map((field) => [field, run[field]]);
      return {
        ...Object.fromEntries(stated),
        ...(run.color && { color: expect.stringContaining(run.color.slice(0, 7)) }),
      };
    }),
  };
}

const PARAGRAPH_FORMAT = {
  align: "right",
  level: 2,
  marL: 5,
  indent: -5,
  lineExact: 20,
  spaceBefore: 3,
  bullet: { type: "char", char: "&" },
} as const;
const PARAGRAPH_FLAGS = { align: true, level: true, indents: true, lnSpc: true, spcBef: true, bullet: true };
const TRANSFORM = { offset: { x: -1, y: 2, cx: 300, cy: 400 }, rot: 60000, flipH: true, flipV: false };
const CROP = { l: 0.25, t: 0, r: 0.1, b: 0 };
const FILL_SPANS = ["a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill", "a:prstGeom"];

const KINDS: Record<string, Kind> = {
  "text as it was read": {
    spans: ["a:p"],
    edit: (element) => editText(element, (paragraph) => paragraph, patchTextElementXml, essentials),
  },
  "restyled text": {
    spans: ["a:p"],
    edit: (element) =>
      editText(
        element,
        (paragraph) => ({ ...paragraph, runs: paragraph.runs.map(restyle) }),
        patchTextElementXml,
        essentials,
      ),
  },
  "regenerated text": {
    spans: ["a:p"],
    edit: (element) => editText(element, (paragraph) => paragraph, rebuildTxBody, essentials),
  },
  "paragraph format": {
    spans: ["a:pPr"],
    edit: (element) =>
      editText(
        element,
        (paragraph) => ({ ...paragraph, ...PARAGRAPH_FORMAT }),
        (edited, xml) => patchElementPPr(edited, xml, PARAGRAPH_FLAGS) ?? xml,
        () => PARAGRAPH_FORMAT,
      ),
  },
  "solid fill": {
    spans: FILL_SPANS,
    edit: (element) =>
      isFillable(element) && {
        patch: (xml) => patchElementFill(xml, "#12345680"),
        meant: { fill: { type: "solid", color: "#12345680" } },
      },
  },
  "gradient fill": {
    spans: FILL_SPANS,
    edit: (element) =>
      isFillable(element) && {
        patch: (xml) => patchElementFill(xml, { stops: STOPS, angle: 60000 }),
        meant: { fill: { type: "gradient", stops: STOPS, angle: 60000 } },
      },
  },
  outline: {
    spans: ["a:ln", "a:prstGeom"],
    edit: (element) =>
      (isShape(element) || element.type === "picture") && {
        patch: (xml) => patchElementStroke(xml, { color: "#123456", widthEmu: 25400, dash: "dot", join: "bevel" }),
        meant: { stroke: { fill: { color: "#123456" }, width: 25400, dash: "dot", join: "bevel" } },
      },
  },
  transform: {
    spans: ["a:xfrm", "p:xfrm"],
    edit: ({ type, anchor }) =>
      (type !== "passthrough" || findStartTag(anchor.originalXml, "p:xfrm") !== undefined) && {
        patch: (xml) => patchElementXfrm({ type, transform: TRANSFORM }, xml),
        meant: { transform: TRANSFORM },
      },
  },
  crop: {
    spans: ["a:srcRect"],
    edit: ({ type }) =>
      type === "picture" && { patch: (xml) => patchPictureSrcRect(xml, CROP), meant: { srcRect: CROP } },
  },
};

/** The XML without the named elements. It makes no difference whether an empty element has an end tag. */
function outside(xml: string, spans: readonly string[]): string {
  const rest = spans.reduce((text, name) => replaceElements(text, name, () => ""), xml);
  // Writing a whole text body removes the white space between its children.
  const unindent = (body: string) => (spans.includes("a:p") ? body.replace(/>\s+</g, "><") : body);
  return replaceElements(rest, "p:txBody", unindent).replace(/<([\w:]+)(\s[^<>]*)?><\/\1>/g, "<$1$2/>");
}

function reread({ archive }: OpenedPptx, slide: SlideModel, elementsXml: readonly string[]): SlideModel {
  const body = slide.elements.map(({ anchor }, index) => elementsXml[index] + (anchor.gapAfter ?? "")).join("");
  const xml = slide.bodyPrefix + body + slide.bodySuffix;
  parseXml(xml);
  const copy = archive.clone();
  copy.writeText(slide.path, xml);
  return parseSlideFromArchive(copy, slide.path)!;
}

function checkElements(opened: OpenedPptx, slide: SlideModel, name: string, { spans, edit }: Kind): void {
  // The functions take a single element, so alternate content is passed to them branch by branch.
  const edits = slide.elements.map((element) => !element.anchor.originalXml.startsWith("<mc:") && edit(element));
  if (!edits.some(Boolean)) return;
  const patched = slide.elements.map(({ anchor: { originalXml } }, index) => {
    const planned = edits[index];
    if (!planned) return originalXml;
    const xml = planned.patch(originalXml);
    expect(planned.patch(xml), `${name}, twice`).toBe(xml);
    expect(outside(xml, spans), `${name}, outside`).toBe(outside(originalXml, spans));
    return xml;
  });
  reread(opened, slide, patched).elements.forEach((element, index) => {
    const planned = edits[index];
    if (planned) expect(element, `${name}, ${slide.path}, element ${index}`).toMatchObject(planned.meant);
  });
}

/** Checks that paragraphs keep their bytes if an edit only moves them, including fields and empty lines. */
function checkMovedParagraphs(element: ShapeElement): void {
  const { text, anchor } = element;
  if (!text?.paragraphs.length || anchor.originalXml.startsWith("<mc:")) return;
  const origins = text.paragraphs.map(({ runs }, paragraph) => ({ paragraph, runs: [...runs.keys()] }));
  const reversed = { text: { ...text, paragraphs: text.paragraphs.toReversed() } };
  const xml = patchEditedTextXml(reversed, anchor.originalXml, text.paragraphs, origins.toReversed());
  expect(paragraphsOf(xml)).toEqual(paragraphsOf(anchor.originalXml).toReversed());
  expect(outside(xml, ["a:p"])).toBe(outside(anchor.originalXml, ["a:p"]));
}

function checkSlideProperties(opened: OpenedPptx, slide: SlideModel): void {
  const patchPrefix = (xml: string) =>
    patchSlideHiddenXml(patchSlideShowMasterSpXml(patchSlideBackgroundXml(xml, "#123456"), true), true);
  const patchSuffix = (xml: string) => patchSlideAdvanceTimeXml(patchSlideTransitionXml(xml, "morph"), 1500);
  const bodyPrefix = patchPrefix(slide.bodyPrefix);
  const bodySuffix = patchSuffix(slide.bodySuffix);
  expect([patchPrefix(bodyPrefix), patchSuffix(bodySuffix)]).toEqual([bodyPrefix, bodySuffix]);
  const rest = (xml: string) =>
    outside(xml, ["p:bg", "mc:AlternateContent", "p:transition"]).replace(/\sshow(MasterSp)?="\w+"/g, "");
  expect(rest(bodyPrefix + bodySuffix)).toBe(rest(slide.bodyPrefix + slide.bodySuffix));
  const read = reread(
    opened,
    { ...slide, bodyPrefix, bodySuffix },
    slide.elements.map(({ anchor }) => anchor.originalXml),
  );
  expect(read).toMatchObject({ background: { color: "#123456" }, bgOwn: true, masterSpHidden: true });
  expect(readSlideHiddenXml(read.bodyPrefix)).toBe(true);
  expect([readSlideTransitionXml(read.bodySuffix), readSlideAdvanceTimeXml(read.bodySuffix)]).toEqual(["morph", 1500]);
}

function checkDeck(opened: OpenedPptx): void {
  for (const slide of opened.deck.slides) {
    for (const [name, kind] of Object.entries(KINDS)) checkElements(opened, slide, name, kind);
    slide.elements.filter(isShape).forEach(checkMovedParagraphs);
    checkSlideProperties(opened, slide);
  }
}

describe("property patches", () => {
  it("can be read again in a small deck", async () => {
    const shapes = [
      shapeXml({ placeholder: 'type="title"', text: "Title" }),
      shapeXml({ id: 3, text: "One\nTwo", properties: '<a:extLst><a:ext uri="x"/></a:extLst>' }),
      pictureXml("rId9", { id: 4 }),
      groupXml([shapeXml({ id: 6 })], { id: 5 }),
      tableXml([["Cell"]], { id: 7 }),
    ];
    checkDeck(await openPptx(buildDeck({ slides: [{ shapes }] })));
  });

  it.for(corpusDecks())("can be read again in $name", { timeout: 60_000 }, async ({ bytes }, { skip }) => {
    const opened = await openPptx(bytes).catch(() => skip("the deck does not open"));
    checkDeck(opened);
  });
});
