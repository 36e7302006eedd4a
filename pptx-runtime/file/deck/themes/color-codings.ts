/**
 * Finds colours with a meaning, such as red for bad values and green for good ones. In a palette without red and green,
 * they would lose it.
 */
import { collectExplicitColors, type Hsl, hslOf } from "../../../../ooxml/drawing/portable.ts";
import { groupBy } from "../../../../shared/index.ts";

/** Ranges of hues in degrees: for bad values, for good values, and for all from bad to good. */
export const BAD = { from: -18, to: 18 };
export const GOOD = { from: 75, to: 165 };
const CODE = { from: BAD.from, to: GOOD.to };
/** Colours that are lighter or less saturated are only backgrounds. */
const STRONG = { saturation: 0.4, lightness: 0.8 };
/** The maximum length of a status light in EMU. */
const LIGHT_SIDE = 720_000;

/** Matches a table, and captures its rows without the first one. */
const TABLE = /<a:tbl>.*?<\/a:tr>(.*?)<\/a:tbl>/gs;
const SERIES = /<c:ser>.*?<\/c:ser>/gs;
const POINT = /<c:dPt>.*?<\/c:dPt>/gs;
const SHAPE = /<p:sp>.*?<\/p:sp>/gs;
const SHAPE_LOOK = /<p:spPr[ >].*?<\/p:spPr>/s;
const PARAGRAPH = /<a:p>.*?<\/a:p>/gs;
const RUN = /<a:r>.*?<\/a:r>/gs;
const RUN_LOOK = /<a:rPr(?:\s[^>]*[^/>])?>.*?<\/a:rPr>/s;
const SIZE = /<a:ext cx="(\d+)" cy="(\d+)"/;

/**
 * The colours from red to green in the tables, charts and shapes that have both, and those of red words in other texts,
 * with the number of their uses there.
 */
export function codedColors(xml: string): Map<string, number> {
  const shapes = xml.match(SHAPE) ?? [];
  const lights = [...groupBy(shapes.filter(isLight).map(lookOf), (look) => SIZE.exec(look)?.[0]).values()]
    .map((alike) => alike.join(""))
    .filter(isWithoutBlues);
  const tables = Array.from(xml.matchAll(TABLE), ([, rows = ""]) => rows);
  const series = (xml.match(SERIES) ?? []).map((each) => (each.match(POINT) ?? []).join("")).filter(isWithoutBlues);
  const codings = [...lights, ...tables, ...series, pairsAmong(shapes.filter((shape) => !isLight(shape)))].filter(
    isCoding,
  );
  const stressed = (xml.match(PARAGRAPH) ?? []).flatMap(redWordsIn);
  return new Map(
    [...collectExplicitColors([...codings, ...stressed])].filter(([color]) => hasHueIn(hslOf(color), CODE)),
  );
}

/**
 * The fills of pairs of equally large panels in red and green, such as those for dos and don'ts. The pale backgrounds
 * below red and green headings are included.
 */
function pairsAmong(shapes: readonly string[]): string {
  const filled = shapes.map(lookOf).filter((look) => SIZE.test(look) && collectExplicitColors([look]).size > 0);
  const pairs = [...groupBy(filled, (look) => SIZE.exec(look)?.[0]).values()].filter(({ length }) => length === 2);
  const hasBothHues = (pair: string) =>
    [BAD, GOOD].every((hues) => colorsIn(pair).some((color) => hasHueIn(color, hues)));
  return pairs
    .map((pair) => pair.join(""))
    .filter(hasBothHues)
    .join("");
}

/** The looks of the words in a paragraph that are red, unless all of it is. */
function redWordsIn(paragraph: string): string[] {
  const looks = (paragraph.match(RUN) ?? []).map((run) => RUN_LOOK.exec(run)?.[0] ?? "");
  const red = looks.filter((look) => strongIn(look).some((color) => hasHueIn(color, BAD)));
  return red.length < looks.length ? red : [];
}

function colorsIn(xml: string): Hsl[] {
  return [...collectExplicitColors([xml]).keys()].map(hslOf);
}

function lookOf(shape: string): string {
  return SHAPE_LOOK.exec(shape)?.[0] ?? "";
}

function isLight(shape: string): boolean {
  const [, width, height] = SIZE.exec(lookOf(shape)) ?? [];
  return width !== undefined && Math.max(Number(width), Number(height)) <= LIGHT_SIDE;
}

function isCoding(xml: string): boolean {
  const strong = strongIn(xml);
  return [BAD, GOOD].every((hues) => strong.some((color) => hasHueIn(color, hues)));
}

function strongIn(xml: string): Hsl[] {
  return colorsIn(xml).filter(
    ([, saturation, lightness]) => saturation >= STRONG.saturation && lightness <= STRONG.lightness,
  );
}

/** Points of a chart and small shapes tell categories apart, and don't rate them, if some are blue or purple. */
function isWithoutBlues(points: string): boolean {
  return strongIn(points).every((color) => hasHueIn(color, CODE));
}

export function hasHueIn([turns, saturation]: Hsl, { from, to }: typeof BAD): boolean {
  const hue = turns * 360;
  return saturation > 0 && ((hue >= from && hue <= to) || hue - 360 >= from);
}
