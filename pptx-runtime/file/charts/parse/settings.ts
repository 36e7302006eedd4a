/** Reads the settings and simple formats in chart XML, where nearly everything is a child with a `val` attribute. */

import { resolveColorNode, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { leadingInt, type XmlElement } from "../../../../ooxml/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, compact, EMU_PER_PT, EMU_PER_PX } from "../../../../shared/index.ts";
import type {
  ChartBorder,
  ChartMarkFill,
  ChartPlace,
  ChartStroke,
  ChartTextTurn,
  FillModel,
} from "../../model/index.ts";

export type MaybeElement = XmlElement | undefined;
export type MaybeTheme = ThemeModel | undefined;

const DECIMAL = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** Parses a text that is a finite decimal number. */
export function decimal(text: string | undefined): number | undefined {
  const value = text !== undefined && DECIMAL.test(text) ? Number(text) : undefined;
  return Number.isFinite(value) ? value : undefined;
}

export function val(parent: MaybeElement, name: string): string | undefined {
  return parent?.child(name)?.attr("val");
}

export function intVal(parent: MaybeElement, name: string): number | undefined {
  return leadingInt(val(parent, name));
}

export function decimalVal(parent: MaybeElement, name: string): number | undefined {
  return decimal(val(parent, name));
}

export function isOn(parent: MaybeElement, name: string): boolean {
  return val(parent, name) === "1";
}

/** Converts a switch to the model's form, which is true or undefined. */
export function flag(on: boolean | undefined): true | undefined {
  return on || undefined;
}

export function above(bound: number, value: number | undefined): number | undefined {
  return value !== undefined && value > bound ? value : undefined;
}

export function nonEmpty<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined;
}

/** The colour of the `a:solidFill` among the children of an element. */
export function solidColor(parent: MaybeElement, theme: MaybeTheme): string | undefined {
  return resolveColorNode(parent?.child("a:solidFill"), theme);
}

/** A fill of a series or a point, unless it is a single colour. */
export function asMarkFill(fill: FillModel | undefined): ChartMarkFill | undefined {
  return fill?.type === "solid" || fill?.type === "none" ? undefined : fill;
}

export function outlineOf(owner: MaybeElement): MaybeElement {
  return owner?.at("c:spPr", "a:ln");
}

/** A single colour that represents a line. For a gradient, it is that of the middle. */
export function lineColor(outline: MaybeElement, theme: MaybeTheme): string | undefined {
  const stops = outline?.at("a:gradFill", "a:gsLst")?.all("a:gs") ?? [];
  return solidColor(outline, theme) ?? resolveColorNode(stops[Math.floor(stops.length / 2)], theme);
}

export function isSwitchedOff(outline: MaybeElement): boolean {
  return outline?.child("a:noFill") !== undefined;
}

/** The border of an element. Undefined if it has no colour of its own. */
export function borderOf(owner: XmlElement, theme: MaybeTheme): ChartBorder | undefined {
  const outline = outlineOf(owner);
  const color = lineColor(outline, theme);
  return color
    ? compact({ color, widthEmu: above(0, outline?.int("w")) ?? EMU_PER_PX, dash: dashOf(outline) })
    : undefined;
}

export const TRANSPARENT = "#00000000";
const NO_BORDER: ChartBorder = { color: TRANSPARENT, widthEmu: 0 };

/** Like `borderOf`, but returns an invisible border for one that is switched off, so that it doesn't get a default. */
export function statedBorderOf(owner: XmlElement, theme: MaybeTheme): ChartBorder | undefined {
  return isSwitchedOff(outlineOf(owner)) ? NO_BORDER : borderOf(owner, theme);
}

/** The format of a line that isn't the border of something. Undefined if it is switched off. */
export function strokeOf(owner: MaybeElement, theme: MaybeTheme): ChartStroke | undefined {
  const outline = outlineOf(owner);
  if (isSwitchedOff(outline)) return undefined;
  const width = above(0, outline?.int("w"));
  return compact({ color: lineColor(outline, theme), widthPt: width && width / EMU_PER_PT, dash: dashOf(outline) });
}

/** An outline's preset dash, unless it is solid. */
export function dashOf(outline: MaybeElement): string | undefined {
  const dash = val(outline, "a:prstDash");
  return dash === "solid" ? undefined : dash;
}

/** The number format of an element, even if it is "General". */
export function formatCodeOf(owner: MaybeElement): string | undefined {
  return owner?.child("c:numFmt")?.attr("formatCode") || undefined;
}

export function unlessGeneral(format: string | undefined): string | undefined {
  return format === "General" ? undefined : format;
}

/** The run properties that an element's `c:txPr` sets for all of its text. */
export function textDefaultsOf(owner: MaybeElement): MaybeElement {
  return owner?.at("c:txPr", "a:p", "a:pPr")?.given("a:defRPr");
}

/** The limit for rotations. A larger angle means that the text is only rotated if necessary. */
const MAX_TURN = 90 * ANGLE_UNITS_PER_DEGREE;
const TURNS: Readonly<Record<string, ChartTextTurn>> = {
  vert: 90,
  vert270: -90,
  eaVert: "stacked",
  mongolianVert: "stacked",
  wordArtVert: "stacked",
  wordArtVertRtl: "stacked",
};

/** The rotation of a text. Undefined if it depends on the kind of text. */
export function turnOf(body: MaybeElement): ChartTextTurn | undefined {
  const rotation = body?.int("rot");
  const turned = rotation !== undefined && Math.abs(rotation) <= MAX_TURN;
  return TURNS[body?.attr("vert") ?? ""] ?? (turned ? rotation / ANGLE_UNITS_PER_DEGREE : undefined);
}

/** The position to which an item was moved by hand. */
export function placeOf(owner: MaybeElement): ChartPlace | undefined {
  const layout = owner?.at("c:layout", "c:manualLayout");
  const [x, y] = [decimalVal(layout, "c:x"), decimalVal(layout, "c:y")];
  if (x === undefined && y === undefined) return undefined;
  const mode = (name: string) => (val(layout, name) === "edge" ? "edge" : "factor");
  return compact<ChartPlace>({
    x,
    xMode: x === undefined ? undefined : mode("c:xMode"),
    y,
    yMode: y === undefined ? undefined : mode("c:yMode"),
  });
}

/** Tells whether a text is hidden. Some programs do that by the lowest possible baseline. */
export function isHiddenText(runProperties: MaybeElement): boolean {
  return runProperties?.attr("baseline") === "-2147483648";
}

export function extensionsOf(owner: MaybeElement): XmlElement[] {
  return owner?.child("c:extLst")?.all("c:ext") ?? [];
}
