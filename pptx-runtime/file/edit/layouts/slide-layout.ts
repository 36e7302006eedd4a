/** Which layout a slide follows, and bringing its placeholders back to their places there. */

import {
  findStartTag,
  getAttr,
  relativeTarget,
  relsPathFor,
  replaceElements,
  setAttr,
} from "../../../../ooxml/index.ts";
import { placeholderSpXml, readLayoutPlaceholders, relate } from "../../deck/index.ts";
import { appendRawElements, foldElement, materializeSlide } from "../../document/index.ts";
import {
  isFooterType,
  isShapeElement,
  type OpenedPptx,
  resolvePlaceholderTransform,
  type SlideElement,
  type SlideModel,
  TITLE_TYPES,
} from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { nextCNvPrId } from "../../patch/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { layoutRelationship } from "../slide-list/insert.ts";

interface PlaceholderName {
  readonly type?: string;
  readonly idx?: string;
}

/** Adds the layout's placeholders that the slide lacks, and takes none away. Null when the path names no layout. */
export function setSlideLayout(opened: OpenedPptx, slideIndex: number, layoutPath: string): SlideModel | null {
  const { archive } = opened;
  const slide = opened.deck.slides[slideIndex];
  const layoutXml = archive.readText(layoutPath) ?? "";
  if (!slide || !findStartTag(layoutXml, "p:sldLayout") || !archive.has(relsPathFor(slide.path))) return null;
  pointAtLayout(archive, slide, layoutPath);

  const filled = slide.elements.flatMap((element) => placeholderNameOf(element) ?? []);
  const taken = new Set(filled.filter(({ type }) => !isFooterType(type)).map(phSlotKey));
  const firstId = nextCNvPrId(slide);
  const missing = readLayoutPlaceholders(archive, layoutPath)
    .filter((slot) => !taken.has(phSlotKey(slot)))
    .map((slot, i) => placeholderSpXml(slot, firstId + i));
  return appendRawElements(opened, slideIndex, missing)?.slide ?? materializeSlide(opened, slideIndex);
}

/** Drops the placeholders' own positions and nothing else. Gives the same slide when none had one. */
export function resetSlideLayout(opened: OpenedPptx, slideIndex: number): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  const { layoutPlaceholders, masterPlaceholders } = slideInheritanceCtx(opened.archive, slide.path);
  let changed = false;
  for (const shape of slide.elements.filter(isShapeElement)) {
    const name = shape.placeholder && placeholderNameOf(shape);
    // With no place to inherit, it would shrink to nothing in the slide's corner.
    if (!name || !resolvePlaceholderTransform(layoutPlaceholders, masterPlaceholders, name.type, name.idx)) continue;
    if (foldElement(slide, shape, (xml) => rewriteFirst(xml, "a:xfrm", () => ""))) changed = true;
  }
  return changed ? materializeSlide(opened, slideIndex) : slide;
}

function pointAtLayout(archive: PackageArchive, slide: SlideModel, layoutPath: string): void {
  const current = layoutRelationship(archive, slide);
  if (!current) {
    relate(archive, slide.path, "slideLayout", layoutPath);
    return;
  }
  const relsPath = relsPathFor(slide.path);
  const retargeted = replaceElements(archive.readText(relsPath) ?? "", "Relationship", (entry) =>
    getAttr(entry, "Id") === current.id ? setAttr(entry, "Target", relativeTarget(slide.path, layoutPath)) : entry,
  );
  archive.writeText(relsPath, retargeted);
}

function placeholderNameOf({ anchor: { originalXml } }: SlideElement): PlaceholderName | undefined {
  const ph = findStartTag(originalXml, "p:ph");
  return ph && { type: getAttr(originalXml, "type", ph.start), idx: getAttr(originalXml, "idx", ph.start) };
}

/** All titles share one slot; every other kind of placeholder goes by its index. */
function phSlotKey({ type = "", idx = "" }: PlaceholderName): string {
  return TITLE_TYPES.has(type) ? "title" : `body:${idx}`;
}
