/** A new presentation: empty 16:9 slides on one blank layout, under one master with one theme. */
import {
  CONTENT_TYPES_PATH,
  contentTypesXml,
  relationshipsXml,
  relsPathFor,
  writeZip,
  XML_DECLARATION,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { PRESENTATION_PATH } from "../../package/index.ts";
import { FIRST_MASTER_ID } from "../master-list.ts";
import {
  BLANK_SLIDE_XML,
  LAYOUT_CONTENT_TYPE,
  layoutPartXml,
  MASTER_CONTENT_TYPE,
  masterPartXml,
  presentationContentType,
  presentationPartXml,
  SLIDE_CONTENT_TYPE,
  THEME_CONTENT_TYPE,
} from "../new-parts.ts";
import { relationTo } from "../part-relations.ts";
import { FIRST_SLIDE_ID } from "../slide-list.ts";
import { DEFAULT_TEXT_STYLE_XML } from "../theme-defaults.ts";
import { blankThemeXml } from "./blank-theme.ts";

export const MAX_BLANK_SLIDE_COUNT = 50;

const LAYOUT_PATH = "ppt/slideLayouts/slideLayout1.xml";
const MASTER_PATH = "ppt/slideMasters/slideMaster1.xml";
const THEME_PATH = "ppt/theme/theme1.xml";

type Part = readonly [path: string, xml: string];
type Relation = readonly [kind: string, toPath: string];

export async function createBlankPptx(slideCount = 1): Promise<Uint8Array> {
  if (!Number.isInteger(slideCount) || slideCount < 1 || slideCount > MAX_BLANK_SLIDE_COUNT) {
    throw new Error(`slideCount must be an integer from 1 to ${MAX_BLANK_SLIDE_COUNT}`);
  }
  const slides = Array.from({ length: slideCount }, (_, index) => `ppt/slides/slide${index + 1}.xml`);
  return writeZip(blankParts(slides).map(([path, xml]) => ({ path, bytes: new TextEncoder().encode(xml) })));
}

function blankParts(slides: readonly string[]): Part[] {
  return [
    contentTypesPart(slides),
    relsPart("", ["officeDocument", PRESENTATION_PATH]),
    [PRESENTATION_PATH, presentationXml(slides)],
    relsPart(PRESENTATION_PATH, ["slideMaster", MASTER_PATH], ...slides.map((path): Relation => ["slide", path])),
    ...slides.flatMap((path): Part[] => [[path, BLANK_SLIDE_XML], relsPart(path, ["slideLayout", LAYOUT_PATH])]),
    [LAYOUT_PATH, layoutPartXml("Blank", "", { type: "blank" })],
    relsPart(LAYOUT_PATH, ["slideMaster", MASTER_PATH]),
    [MASTER_PATH, masterPartXml([{ id: FIRST_MASTER_ID + 1, rId: "rId1" }])],
    relsPart(MASTER_PATH, ["slideLayout", LAYOUT_PATH], ["theme", THEME_PATH]),
    [THEME_PATH, blankThemeXml()],
  ];
}

function relsPart(path: string, ...relations: Relation[]): Part {
  return [relsPathFor(path), relationshipsXml(relations.map(([kind, toPath]) => relationTo(path, kind, toPath)))];
}

function contentTypesPart(slides: readonly string[]): Part {
  const types = contentTypesXml([
    [PRESENTATION_PATH, presentationContentType("presentation.main")],
    [MASTER_PATH, MASTER_CONTENT_TYPE],
    [LAYOUT_PATH, LAYOUT_CONTENT_TYPE],
    ...slides.map((path) => [path, SLIDE_CONTENT_TYPE] as const),
    [THEME_PATH, THEME_CONTENT_TYPE],
  ]);
  return [CONTENT_TYPES_PATH, XML_DECLARATION + types];
}

function presentationXml(slides: readonly string[]): string {
  const entries = slides.map((_, index) =>
    xmlTag("p:sldId", { id: FIRST_SLIDE_ID + index, "r:id": `rId${index + 2}` }),
  );
  return presentationPartXml(
    "p:presentation",
    `<p:sldMasterIdLst><p:sldMasterId id="${FIRST_MASTER_ID}" r:id="rId1"/></p:sldMasterIdLst>` +
      `<p:sldIdLst>${entries.join("")}</p:sldIdLst>` +
      '<p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>' +
      DEFAULT_TEXT_STYLE_XML,
  );
}
