/**
 * Inserts new slides: empty ones, from a layout, duplicated or pasted. The deck's model and the presentation's slide
 * list are updated together.
 */

import {
  getAttr,
  isExternal,
  type PackageRelationship,
  relationshipsXml,
  relationshipType,
  relativeTarget,
  relsPathFor,
  replaceElements,
  resolveTarget,
  setAttr,
  writeRels,
} from "../../../../ooxml/index.ts";
import { clamp } from "../../../../shared/index.ts";
import { cloneChartPart, isChartRelType } from "../../charts/index.ts";
import {
  BLANK_SLIDE_XML,
  copyCommentList,
  createNotesSlide,
  getSections,
  keepTextDefaults,
  layoutForPaste,
  materializeSlideBundle,
  moveSlide,
  prepareInsertSlideWithLayout,
  refreshSlideJumps,
  registerSlidePart,
  type SlideBundle,
  setSections,
  takePlace,
} from "../../deck/index.ts";
import { patchSlideXml } from "../../document/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { nextSlidePath, type PackageArchive } from "../../package/index.ts";
import { parseSlideFromArchive } from "../../slides/index.ts";
import { withEmptiedElements, withEmptiedTexts, withoutEmptyReveals } from "../emptied-texts.ts";

/** Stores a slide part with its relationships. The slide follows the one at `sourceIndex`. */
export function registerNewSlide(
  opened: OpenedPptx,
  sourceIndex: number,
  path: string,
  slideXml: string,
  relsXml: string | undefined,
): SlideModel | null {
  const { archive, deck } = opened;
  const source = deck.slides[sourceIndex];
  if (!source || !registerSlidePart(archive, path, source.path)) return null;
  archive.writeText(path, slideXml);
  if (relsXml !== undefined) writeRels(archive, path, relsXml);
  return readNewSlide(opened, sourceIndex, path);
}

/** Reads a new slide. It becomes part of the section of the previous slide. */
function readNewSlide(opened: OpenedPptx, sourceIndex: number, path: string): SlideModel | null {
  const slide = parseSlideFromArchive(opened.archive, path);
  if (!slide) return null;
  opened.deck.slides.splice(sourceIndex + 1, 0, slide);
  refreshSlideJumps(opened);
  const sections = getSections(opened);
  const members = sections.find(({ slideIndices }) => slideIndices.includes(sourceIndex))?.slideIndices;
  if (members) {
    members.splice(members.indexOf(sourceIndex) + 1, 0, sourceIndex + 1);
    setSections(opened, sections);
  }
  return opened.deck.slides[sourceIndex + 1] ?? null;
}

export function layoutRelationship(archive: PackageArchive, slide: SlideModel): PackageRelationship | undefined {
  return [...archive.readRels(slide.path).values()].find(({ type }) => type.endsWith("/slideLayout"));
}

/** Inserts an empty slide with the layout of the previous one. */
export function insertBlankSlide(opened: OpenedPptx, sourceIndex: number): SlideModel | null {
  const source = opened.deck.slides[sourceIndex];
  const layout = source && layoutRelationship(opened.archive, source);
  const rels = relationshipsXml(layout ? [{ type: layout.type, target: layout.target }] : []);
  return registerNewSlide(opened, sourceIndex, nextSlidePath(opened.archive), BLANK_SLIDE_XML, rels);
}

/** Inserts a slide with the layout's empty placeholders. Null if the path is no layout. */
export function insertSlideWithLayout(opened: OpenedPptx, sourceIndex: number, layoutPath: string): SlideModel | null {
  const path = prepareInsertSlideWithLayout(opened.archive, opened.deck, sourceIndex, layoutPath);
  return path ? readNewSlide(opened, sourceIndex, path) : null;
}

interface DuplicateOptions {
  /** Removes the texts of the whole slide, or of the elements with these `elementCNvPrId`s. */
  readonly clearText?: boolean | readonly string[];
}

/**
 * Duplicates a slide. The copy has no speaker notes, its charts and comments are copied, and all other parts are shared
 * with the original.
 */
export function duplicateSlide(
  opened: OpenedPptx,
  sourceIndex: number,
  { clearText = false }: DuplicateOptions = {},
): SlideModel | null {
  const source = opened.deck.slides[sourceIndex];
  if (!source) return null;
  const path = nextSlidePath(opened.archive);
  const rels = duplicateRelationships(opened.archive, source.path, path);
  const xml = patchSlideXml(source);
  const emptied = clearText === true ? withEmptiedTexts(xml) : withEmptiedElements(xml, clearText || []);
  return registerNewSlide(opened, sourceIndex, path, clearText ? withoutEmptyReveals(emptied) : emptied, rels);
}

function duplicateRelationships(archive: PackageArchive, sourcePath: string, copyPath: string): string | undefined {
  const xml = archive.readText(relsPathFor(sourcePath));
  if (xml === undefined) return undefined;
  const rels = archive.readRels(sourcePath);
  return replaceElements(xml, "Relationship", (entry) => {
    const rel = rels.get(getAttr(entry, "Id") ?? "");
    if (rel?.type.endsWith("/notesSlide")) return "";
    if (!rel || isExternal(rel)) return entry;
    const own = copyEditablePart(archive, rel.type, resolveTarget(sourcePath, rel.target));
    return own ? setAttr(entry, "Target", relativeTarget(copyPath, own)) : entry;
  });
}

/** Copies a part that edits change in place. If both slides used it, a change on one would also affect the other. */
function copyEditablePart(archive: PackageArchive, type: string, path: string): string | undefined {
  if (type === relationshipType("comments")) return copyCommentList(archive, path);
  return isChartRelType(type) ? cloneChartPart(archive, path) : undefined;
}

/**
 * Pastes a slide. With an `afterIndex` of -1, it becomes the first. With `keepSourceFormatting`, its layout, master and
 * theme are added, too.
 */
export function pasteSlide(
  opened: OpenedPptx,
  afterIndex: number,
  bundle: SlideBundle,
  { keepSourceFormatting = false }: { keepSourceFormatting?: boolean } = {},
): SlideModel | null {
  const { archive, deck } = opened;
  const neighbourIndex = clamp(afterIndex, 0, deck.slides.length - 1);
  const neighbour = deck.slides[neighbourIndex];
  if (!neighbour) return null;
  const layoutPath = layoutForPaste(archive, bundle, neighbour.path, keepSourceFormatting);
  if (!layoutPath) return null;

  const path = nextSlidePath(archive);
  const rels = materializeSlideBundle(archive, bundle, path, layoutPath);
  const slideXml = keepTextDefaults(archive, bundle.slideXml, bundle.textDefaults);
  const slide = registerNewSlide(opened, neighbourIndex, path, slideXml, rels);
  if (!slide) return null;
  if (bundle.notes) createNotesSlide(archive, path, bundle.notes);
  if (bundle.place) takePlace(opened, bundle.place, path, bundle.openingId);
  if (afterIndex < 0) moveSlide(opened, 1, 0);
  return deck.slides.find((one) => one.path === path) ?? null;
}
