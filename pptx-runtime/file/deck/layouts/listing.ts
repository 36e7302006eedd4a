/** Lists the layouts of a presentation, and the placeholders that each has for a new slide. */

import {
  attrOfFirst,
  findElement,
  findElements,
  findStartTag,
  getAttr,
  leadingInt,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import { type EmuRect, TITLE_TYPES } from "../../model/index.ts";
import { LAYOUT_PART_RE, type PackageArchive } from "../../package/index.ts";
import { byPartNumber, cSldName, partDisplayName } from "../../slides/index.ts";

export interface LayoutInfo {
  path: string;
  name: string;
  /** The type, or "custom" if the layout has none. */
  layoutType: string;
  placeholders: LayoutPlaceholder[];
}

/** A placeholder. `type` and `idx` are empty if it has none. */
export interface LayoutPlaceholder extends EmuRect {
  type: string;
  idx: string;
  /** The placeholder's prompt while it is empty. */
  hint: string;
}

const PH_HINT_MAP: ReadonlyMap<string, string> = new Map([
  ["title", "Click to add title"],
  ["ctrTitle", "Click to add title"],
  ["subTitle", "Click to add subtitle"],
  ["obj", "Click to add content"],
]);

/** The placeholders that aren't meant for typing. */
const FUNCTION_TYPES: ReadonlySet<string> = new Set(["ftr", "sldNum", "dt", "pic"]);

export function placeholderHint(type: string): string {
  return PH_HINT_MAP.get(type) ?? "Click to add text";
}

/** The layouts of all masters, sorted by the numbers in their file names. */
export function listSlideLayouts(archive: PackageArchive): LayoutInfo[] {
  return byPartNumber(archive.pathsMatching(LAYOUT_PART_RE)).map((path) => ({
    path,
    name: partDisplayName(archive, path),
    layoutType: archive.derive(path, parseLayoutType) ?? "custom",
    placeholders: readLayoutPlaceholders(archive, path),
  }));
}

/**
 * Whether a layout was added with a slide from another deck. It is only meant for that slide, and doesn't show the
 * style of its master.
 */
export function isAdoptedLayout(archive: PackageArchive, layoutPath: string): boolean {
  return archive.derive(layoutPath, isNumberedCopy) ?? false;
}

function isNumberedCopy(xml: string): boolean {
  const original = attrOfFirst(xml, "p:sldLayout", "matchingName");
  return Boolean(original) && cSldName(xml)?.replace(/^\d+_/, "") === original;
}

function parseLayoutType(xml: string): string | undefined {
  return attrOfFirst(xml, "p:sldLayout", "type");
}

/**
 * Returns the placeholders in document order. One without a position has that of the master's title or body. If there
 * is none, it is left out.
 */
export function readLayoutPlaceholders(archive: PackageArchive, layoutPath: string): LayoutPlaceholder[] {
  const masterPath = archive.relatedPath(layoutPath, "/slideMaster");
  const ofMaster = (masterPath && archive.derive(masterPath, parseSlots)) || [];
  return (archive.derive(layoutPath, parseSlots) ?? []).flatMap(({ type, idx, box }) => {
    const place = box ?? ofMaster.find((slot) => TITLE_TYPES.has(slot.type) === TITLE_TYPES.has(type))?.box;
    return place ? { type, idx, ...place, hint: placeholderHint(type) } : [];
  });
}

function parseSlots(xml: string): { type: string; idx: string; box: EmuRect | undefined }[] {
  return findElements(xml, "p:sp").flatMap((span) => {
    const shape = sliceSpan(xml, span);
    const ph = findStartTag(shape, "p:ph");
    if (!ph) return [];
    const [type, idx] = [getAttr(shape, "type", ph.start) ?? "", getAttr(shape, "idx", ph.start) ?? ""];
    const xfrm = findElement(shape, "a:xfrm");
    return FUNCTION_TYPES.has(type) ? [] : { type, idx, box: xfrm && parseBox(sliceSpan(shape, xfrm)) };
  });
}

function parseBox(xfrm: string): EmuRect | undefined {
  const [x, y] = ["x", "y"].map((name) => leadingInt(attrOfFirst(xfrm, "a:off", name)));
  const [cx, cy] = ["cx", "cy"].map((name) => leadingInt(attrOfFirst(xfrm, "a:ext", name)));
  return x === undefined || y === undefined || cx === undefined || cy === undefined ? undefined : { x, y, cx, cy };
}
