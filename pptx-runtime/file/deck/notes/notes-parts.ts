/** Creates the notes slide of a slide and the package's notes master when the first notes are written. */

import { DEFAULT_CLR_MAP_XML } from "../../../../ooxml/drawing/portable.ts";
import {
  addContentTypeOverride,
  findStartTag,
  nextPartNumber,
  type XmlAttributes,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { type PackageArchive, PRESENTATION_PATH, THEME_PART_RE } from "../../package/index.ts";
import { offsetXml, presetGeometryXml } from "../../patch/index.ts";
import { withListEntry } from "../id-lists.ts";
import {
  commonSlideDataXml,
  INHERITED_CLR_MAP_XML,
  presentationContentType,
  presentationPartXml,
} from "../new-parts.ts";
import { relate, relatedParts } from "../part-relations.ts";
import { copyTheme } from "../themes/theme-parts.ts";

const NOTES_MASTER_PATH = "ppt/notesMasters/notesMaster1.xml";
const NOTES_MASTER_RE = /^ppt\/notesMasters\/notesMaster\d+\.xml$/;
const NOTES_SLIDE_RE = /^ppt\/notesSlides\/notesSlide(\d+)\.xml$/;

export const NOTES_BODY_ID = 3;

const BODY_LOCKS = { noGrp: 1 };
const IMAGE_LOCKS = { noGrp: 1, noRot: 1, noChangeAspect: 1 };

function placeholderXml(id: number, name: string, locks: XmlAttributes, ph: XmlAttributes, content: string): string {
  return (
    `<p:sp><p:nvSpPr>${xmlTag("p:cNvPr", { id, name })}<p:cNvSpPr>${xmlTag("a:spLocks", locks)}</p:cNvSpPr>` +
    `<p:nvPr>${xmlTag("p:ph", ph)}</p:nvPr></p:nvSpPr>${content}</p:sp>`
  );
}

export function notesBodyXml(id: number, txBody: string): string {
  return placeholderXml(id, "Notes Placeholder", BODY_LOCKS, { type: "body", idx: 1 }, `<p:spPr/>${txBody}`);
}

function notesMasterXml(): string {
  const frame = (y: number, cy: number, paint = "") =>
    `<p:spPr><a:xfrm>${offsetXml({ x: 685800, y, cx: 5486400, cy })}</a:xfrm>${presetGeometryXml("rect")}${paint}</p:spPr>`;
  const outline = '<a:noFill/><a:ln w="12700"><a:solidFill><a:prstClr val="black"/></a:solidFill></a:ln>';
  const prompt =
    '<p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:pPr lvl="0"/>' +
    '<a:r><a:rPr lang="en-US"/><a:t>Click to edit Master text styles</a:t></a:r></a:p></p:txBody>';
  const image = { type: "sldImg", idx: 2 };
  const body = { type: "body", sz: "quarter", idx: 3 };
  const shapes =
    placeholderXml(2, "Slide Image Placeholder 1", IMAGE_LOCKS, image, frame(1143000, 3086100, outline)) +
    placeholderXml(3, "Notes Placeholder 2", BODY_LOCKS, body, frame(4400550, 3600450) + prompt);
  return presentationPartXml("p:notesMaster", commonSlideDataXml(shapes) + DEFAULT_CLR_MAP_XML);
}

export function createNotesSlide(archive: PackageArchive, slidePath: string, txBody: string): void {
  const masterPath = ensureNotesMaster(archive);
  const path = `ppt/notesSlides/notesSlide${nextPartNumber(archive, NOTES_SLIDE_RE)}.xml`;
  const shapes =
    placeholderXml(2, "Slide Image Placeholder", IMAGE_LOCKS, { type: "sldImg" }, "<p:spPr/>") +
    notesBodyXml(NOTES_BODY_ID, txBody);
  archive.writeText(path, presentationPartXml("p:notes", commonSlideDataXml(shapes) + INHERITED_CLR_MAP_XML));
  addContentTypeOverride(archive, path, presentationContentType("notesSlide"));
  relate(archive, path, "notesMaster", masterPath);
  relate(archive, path, "slide", slidePath);
  relate(archive, slidePath, "notesSlide", path);
}

function ensureNotesMaster(archive: PackageArchive): string {
  const existing =
    archive.pathsMatching(NOTES_MASTER_RE)[0] ??
    relatedParts(archive, PRESENTATION_PATH, "notesMaster").find(({ path }) => archive.has(path))?.path;
  if (existing) return existing;
  archive.writeText(NOTES_MASTER_PATH, notesMasterXml());
  addContentTypeOverride(archive, NOTES_MASTER_PATH, presentationContentType("notesMaster"));
  giveNotesMasterTheme(archive);
  listNotesMaster(archive);
  return NOTES_MASTER_PATH;
}

/** Gives the notes master a theme of its own, since masters can't share one. */
function giveNotesMasterTheme(archive: PackageArchive): void {
  const [sourcePath] = archive.pathsMatching(THEME_PART_RE);
  if (!sourcePath) return;
  relate(archive, NOTES_MASTER_PATH, "theme", copyTheme(archive, sourcePath));
}

function listNotesMaster(archive: PackageArchive): void {
  const xml = archive.readText(PRESENTATION_PATH);
  if (!xml || findStartTag(xml, "p:notesMasterId")) return;
  const rId = relate(archive, PRESENTATION_PATH, "notesMaster", NOTES_MASTER_PATH);
  const entry = xmlTag("p:notesMasterId", { "r:id": rId });
  archive.writeText(PRESENTATION_PATH, withListEntry(xml, "p:notesMasterIdLst", entry));
}
