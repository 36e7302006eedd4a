/** Changes the layout of a slide, and restores the positions of its placeholders. */

import { isDeepStrictEqual } from "node:util";
import {
  findStartTag,
  getAttr,
  relativeTarget,
  relsPathFor,
  replaceElements,
  setAttr,
} from "../../../../ooxml/index.ts";
import {
  hasOwnPlace,
  type LayoutPlaceholder,
  placeholderSpXml,
  readLayoutPlaceholders,
  relate,
} from "../../deck/index.ts";
import { appendRawElements, foldElement, materializeSlide } from "../../document/index.ts";
import {
  isFooterType,
  isShapeElement,
  type OpenedPptx,
  placeholderFamily,
  resolvePlaceholderTransform,
  type ShapeElement,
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

/**
 * Changes the layout. Missing placeholders of the new layout are added, and none are removed. Placeholders that were in
 * their position on the old layout move to that on the new one. If there is none, they stay where they are. Null if the
 * path is no layout.
 */
export function setSlideLayout(opened: OpenedPptx, slideIndex: number, layoutPath: string): SlideModel | null {
  const { archive } = opened;
  const slide = opened.deck.slides[slideIndex];
  const layoutXml = archive.readText(layoutPath) ?? "";
  if (!slide || !findStartTag(layoutXml, "p:sldLayout") || !archive.has(relsPathFor(slide.path))) return null;
  const before = slideInheritanceCtx(archive, slide.path);
  const slots = readLayoutPlaceholders(archive, layoutPath);
  if (slide.layoutPath) followNamesakes(slide, readLayoutPlaceholders(archive, slide.layoutPath), slots);
  pointAtLayout(archive, slide, layoutPath);
  followLayout(slide, before, slideInheritanceCtx(archive, slide.path));

  const firstId = nextCNvPrId(slide);
  const missing = openSlots(slide, slots).map((slot, i) => placeholderSpXml(slot, firstId + i));
  return appendRawElements(opened, slideIndex, missing)?.slide ?? materializeSlide(opened, slideIndex);
}

/** Removes the placeholders' own positions. Returns the same slide if there were none. */
export function resetSlideLayout(opened: OpenedPptx, slideIndex: number): SlideModel | null {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return null;
  const layers = slideInheritanceCtx(opened.archive, slide.path);
  const placed = slide.elements.filter(isShapeElement).flatMap((shape) => {
    const name = shape.placeholder && placeholderNameOf(shape);
    const place = name && placeOn(layers, name);
    // Without any position, a shape would have no size and be in the slide's corner.
    return place ? [{ shape, place: JSON.stringify(place), isOwner: hasSlot(layers, name) }] : [];
  });
  const given = new Set<string>();
  let changed = false;
  // A text that isn't in the layout would inherit the position of another one, and overlap it.
  for (const { shape, place } of placed.toSorted((a, b) => Number(b.isOwner) - Number(a.isOwner))) {
    if (given.has(place)) continue;
    given.add(place);
    if (dropOwnPlace(slide, shape)) changed = true;
  }
  return changed ? materializeSlide(opened, slideIndex) : slide;
}

/**
 * Matches placeholders with the same name. Some programs don't number them, so all columns of a layout have one name:
 * the first is matched by it, and the others by their positions.
 */
function followNamesakes(slide: SlideModel, before: readonly LayoutPlaceholder[], now: readonly LayoutPlaceholder[]) {
  for (const element of slide.elements) {
    const name = placeholderNameOf(element);
    if (!name) continue;
    const isNamesake = (slot: PlaceholderName) => phSlotKey(slot) === phSlotKey(name);
    const column = before.filter(isNamesake).findIndex((slot) => liesIn(element, slot));
    const place = column > 0 ? now.filter(isNamesake)[column] : undefined;
    if (!place) continue;
    const { x, y, cx, cy } = place;
    Object.assign(element, { transform: { ...element.transform, offset: { x, y, cx, cy } }, dirtyTransform: true });
  }
}

/**
 * The placeholders of the layout that the slide doesn't have. If several have the same name, an element counts for the
 * one in its position, or else for the first.
 */
function openSlots(slide: SlideModel, slots: readonly LayoutPlaceholder[]): LayoutPlaceholder[] {
  const open = [...slots];
  const fills = (element: SlideElement, isMeant: (slot: LayoutPlaceholder) => boolean) => {
    const name = placeholderNameOf(element);
    if (!name || isFooterType(name.type)) return true;
    const at = open.findIndex((slot) => phSlotKey(slot) === phSlotKey(name) && isMeant(slot));
    if (at >= 0) open.splice(at, 1);
    return at >= 0;
  };
  const others = slide.elements.filter((element) => !fills(element, (slot) => liesIn(element, slot)));
  for (const element of others) fills(element, () => true);
  return open;
}

function liesIn({ transform: { offset } }: SlideElement, slot: LayoutPlaceholder): boolean {
  return (["x", "y", "cx", "cy"] as const).every((side) => offset[side] === slot[side]);
}

type Layers = ReturnType<typeof slideInheritanceCtx>;

function followLayout(slide: SlideModel, before: Layers, now: Layers): void {
  const returned = new Set<string>();
  for (const element of slide.elements) {
    const name = placeholderNameOf(element);
    if (!name || isFooterType(name.type)) continue;
    const oldPlace = placeOn(before, name);
    const newPlace = hasSlot(now, name) ? placeOn(now, name) : undefined;
    const { type, transform } = element;
    // A placeholder that wasn't in the old layout got its position below and not from a person, so it gets the one of
    // the new layout. If there are several copies, this only applies to the first.
    const returns = newPlace && !hasSlot(before, name) && !returned.has(phSlotKey(name));
    if (returns) returned.add(phSlotKey(name));
    if (!newPlace) {
      // The position is written into the slide, since it was only in the old layout.
      if (oldPlace && (isShapeElement(element) || type === "picture"))
        element.dirtyTransform ||= !hasOwnPlace(element.anchor.originalXml);
    } else if (returns || isDeepStrictEqual(transform, oldPlace)) {
      if (isShapeElement(element)) dropOwnPlace(slide, element);
      // A chart never inherits its position.
      else if (type === "chart") Object.assign(element, { transform: newPlace, dirtyTransform: true });
    }
  }
}

function dropOwnPlace(slide: SlideModel, shape: ShapeElement): boolean {
  return foldElement(slide, shape, (xml) => rewriteFirst(xml, "a:xfrm", () => ""));
}

function placeOn({ layoutPlaceholders, masterPlaceholders }: Layers, { type, idx }: PlaceholderName) {
  return resolvePlaceholderTransform(layoutPlaceholders, masterPlaceholders, type, idx);
}

/**
 * Whether the layout has exactly this placeholder. Without one, a text inherits the position of another placeholder.
 */
function hasSlot({ layoutPlaceholders }: Layers, name: PlaceholderName): boolean {
  const isSame = (slot: PlaceholderName) =>
    phSlotKey(slot) === phSlotKey(name) && placeholderFamily(slot.type) === placeholderFamily(name.type);
  return layoutPlaceholders?.entries.some(isSame) ?? false;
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

/** The key of a placeholder. All titles share one; other kinds are distinguished by their index. */
function phSlotKey({ type = "", idx = "" }: PlaceholderName): string {
  return TITLE_TYPES.has(type) ? "title" : `body:${idx}`;
}
