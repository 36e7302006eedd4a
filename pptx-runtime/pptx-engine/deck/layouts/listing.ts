/** The layouts of a presentation, and the slots that each offers a new slide. */

import {
  attrOfFirst,
  findElement,
  findElements,
  findStartTag,
  getAttr,
  leadingInt,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import type { EmuRect } from "../../model/index.ts";
import { LAYOUT_PART_RE, type PackageArchive } from "../../package/index.ts";
import { byPartNumber, partDisplayName } from "../../slides/index.ts";

export interface LayoutInfo {
  path: string;
  name: string;
  /** "custom" for a layout that names no type. */
  layoutType: string;
  placeholders: LayoutPlaceholder[];
}

/** `type` and `idx` are empty when the placeholder names none. */
export interface LayoutPlaceholder extends EmuRect {
  type: string;
  idx: string;
  /** What the slot shows while it is empty. */
  hint: string;
}

const PH_HINT_MAP: ReadonlyMap<string, string> = new Map([
  ["title", "Click to add title"],
  ["ctrTitle", "Click to add title"],
  ["subTitle", "Click to add subtitle"],
  ["obj", "Click to add content"],
]);

/** Placeholders that are not for typing into, and so no slots. */
const FUNCTION_TYPES: ReadonlySet<string> = new Set(["ftr", "sldNum", "dt", "pic"]);

export function placeholderHint(type: string): string {
  return PH_HINT_MAP.get(type) ?? "Click to add text";
}

/** The layouts of all masters together, in the order of the numbers in their file names. */
export function listSlideLayouts(archive: PackageArchive): LayoutInfo[] {
  return byPartNumber(archive.pathsMatching(LAYOUT_PART_RE)).map((path) => ({
    path,
    name: partDisplayName(archive, path),
    layoutType: archive.derive(path, parseLayoutType) ?? "custom",
    placeholders: structuredClone(archive.derive(path, parseLayoutPlaceholders) ?? []),
  }));
}

function parseLayoutType(xml: string): string | undefined {
  return attrOfFirst(xml, "p:sldLayout", "type");
}

/** In document order. A placeholder that inherits its place from the master is no slot. */
export function parseLayoutPlaceholders(xml: string): LayoutPlaceholder[] {
  return findElements(xml, "p:sp").flatMap((span) => parseSlot(sliceSpan(xml, span)) ?? []);
}

function parseSlot(shape: string): LayoutPlaceholder | undefined {
  const ph = findStartTag(shape, "p:ph");
  const xfrm = findElement(shape, "a:xfrm");
  if (!ph || !xfrm) return undefined;
  const type = getAttr(shape, "type", ph.start) ?? "";
  const box = parseBox(sliceSpan(shape, xfrm));
  if (!box || FUNCTION_TYPES.has(type)) return undefined;
  return { type, idx: getAttr(shape, "idx", ph.start) ?? "", ...box, hint: placeholderHint(type) };
}

function parseBox(xfrm: string): EmuRect | undefined {
  const [x, y] = ["x", "y"].map((name) => leadingInt(attrOfFirst(xfrm, "a:off", name)));
  const [cx, cy] = ["cx", "cy"].map((name) => leadingInt(attrOfFirst(xfrm, "a:ext", name)));
  return x === undefined || y === undefined || cx === undefined || cy === undefined ? undefined : { x, y, cx, cy };
}
