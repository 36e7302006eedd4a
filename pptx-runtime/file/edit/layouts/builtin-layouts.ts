/** The built-in layouts, which are offered if a deck has no useful ones. Their paths don't exist in the package. */
import { type LayoutInfo, type LayoutPlaceholder, placeholderHint } from "../../deck/index.ts";
import type { SlideSize } from "../../package/index.ts";

const BUILTIN_LAYOUT_PREFIX = "builtin:";

/** A placeholder in EMU on a slide of the default size. */
type Box = readonly [type: string, idx: string, x: number, y: number, cx: number, cy: number];

const BASE_CX = 12192000;
const BASE_CY = 6858000;
const TITLE: Box = ["title", "", 838200, 365125, 10515600, 1325563];
const BODY: Box = ["body", "1", 838200, 1825625, 10515600, 4351338];

const BUILTIN_LAYOUTS: readonly { key: string; name: string; type: string; boxes: readonly Box[] }[] = [
  {
    key: "titleSlide",
    name: "Title Slide",
    type: "title",
    boxes: [
      ["ctrTitle", "", 1524000, 1122363, 9144000, 2387600],
      ["subTitle", "1", 1524000, 3602038, 9144000, 1655762],
    ],
  },
  { key: "titleContent", name: "Title and Content", type: "obj", boxes: [TITLE, BODY] },
  {
    key: "sectionHeader",
    name: "Section Header",
    type: "secHead",
    boxes: [
      ["title", "", 831850, 1709738, 10515600, 2852737],
      ["body", "1", 831850, 4589463, 10515600, 1500187],
    ],
  },
  {
    key: "twoContent",
    name: "Two Content",
    type: "twoObj",
    boxes: [TITLE, ["body", "1", 838200, 1825625, 5157787, 4351338], ["body", "2", 6172200, 1825625, 5181600, 4351338]],
  },
  { key: "titleOnly", name: "Title Only", type: "titleOnly", boxes: [TITLE] },
  { key: "blank", name: "Blank", type: "blank", boxes: [] },
];

/**
 * Tells whether to offer the built-in layouts. This is the case unless the deck has a layout with placeholders and a
 * name of its own.
 */
export function shouldOfferBuiltinLayouts(layouts: readonly LayoutInfo[]): boolean {
  const isBuiltinName = (name: string) => BUILTIN_LAYOUTS.some((builtin) => builtin.name === name);
  return layouts.every(({ name, placeholders }) => placeholders.length === 0 || isBuiltinName(name));
}

/** Sorts layouts into the order above, whatever their position in the package is. */
export function inBuiltinOrder(layouts: readonly LayoutInfo[]): LayoutInfo[] {
  const placeOf = ({ name }: LayoutInfo) => BUILTIN_LAYOUTS.findIndex((builtin) => builtin.name === name);
  return layouts.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** The built-in layouts whose names aren't in the list yet, scaled to the deck's size. */
export function builtinLayoutInfos(size: SlideSize, listedNames: ReadonlySet<string>): LayoutInfo[] {
  return BUILTIN_LAYOUTS.filter(({ name }) => !listedNames.has(name)).map(({ key, name, type, boxes }) => ({
    path: BUILTIN_LAYOUT_PREFIX + key,
    name,
    layoutType: type,
    placeholders: boxes.map((box) => scalePh(box, size)),
  }));
}

function scalePh([type, idx, x, y, cx, cy]: Box, size: SlideSize): LayoutPlaceholder {
  const across = (emu: number) => Math.round((emu / BASE_CX) * size.cx);
  const down = (emu: number) => Math.round((emu / BASE_CY) * size.cy);
  return { type, idx, x: across(x), y: down(y), cx: across(cx), cy: down(cy), hint: placeholderHint(type) };
}
