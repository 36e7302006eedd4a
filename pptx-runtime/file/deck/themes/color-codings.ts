/**
 * Finds colours with a meaning, such as red for bad and green for good values. They would lose it in a palette without
 * these colours.
 */
import {
  ACCENTS,
  collectExplicitColors,
  colorDistance,
  type Hsl,
  hexToRgb,
  isNeutral,
  rgbToHsl,
  type SchemeColorName,
} from "../../../../ooxml/drawing/portable.ts";

/** Ranges of hues in degrees: colours for bad values, for good ones, and for those in between. */
const BAD = { from: -18, to: 18 };
const GOOD = { from: 75, to: 165 };
/** The limits of strong colours. Paler or greyer ones are backgrounds. */
const STRONG = { saturation: 0.4, lightness: 0.8 };
/** The maximum length of a status light in EMU. */
const LIGHT_SIDE = 720_000;

const TABLE = /(<a:tbl>.*?<\/a:tr>)(.*?<\/a:tbl>)/gs;
const SERIES = /<c:ser>.*?<\/c:ser>/gs;
const POINT = /<c:dPt>.*?<\/c:dPt>/gs;
const SHAPE = /<p:sp>.*?<\/p:sp>/gs;
const SHAPE_LOOK = /<p:spPr[ >].*?<\/p:spPr>/s;
const SIZE = /<a:ext cx="(\d+)" cy="(\d+)"/;
const COLOR = /(<a:srgbClr val=")([0-9A-Fa-f]{6}")/g;
/** A prefix that hides a colour from searches for colours. */
const COVER = "~";

/**
 * Rewrites the colours of a part, except for codings from red to green. These are found in the rows of tables, the
 * points of series and groups of small shapes.
 */
export function besidesCodings(xml: string, rewrite: (xml: string) => string): string {
  return rewrite(withoutCodings(xml)).replaceAll(`val="${COVER}`, 'val="');
}

export function withoutCodings(xml: string): string {
  const lights = (xml.match(SHAPE) ?? []).filter(isLight).map(lookOf);
  const plain = xml
    .replace(TABLE, (_, head: string, rows: string) => head + (isCoding(rows) ? covered(rows) : rows))
    .replace(SERIES, (series) => (isCoding((series.match(POINT) ?? []).join("")) ? covered(series) : series));
  if (!isCoding(lights.join(""))) return plain;
  return plain.replace(SHAPE, (shape) => (isLight(shape) ? shape.replace(SHAPE_LOOK, covered) : shape));
}

function lookOf(shape: string): string {
  return SHAPE_LOOK.exec(shape)?.[0] ?? "";
}

function isLight(shape: string): boolean {
  const [, width, height] = SIZE.exec(lookOf(shape)) ?? [];
  return width !== undefined && Math.max(Number(width), Number(height)) <= LIGHT_SIDE;
}

function isCoding(xml: string): boolean {
  const strong = [...collectExplicitColors([xml]).keys()]
    .map(hslOf)
    .filter(([, saturation, lightness]) => saturation >= STRONG.saturation && lightness <= STRONG.lightness);
  return [BAD, GOOD].every((hues) => strong.some((color) => hasHueIn(color, hues)));
}

function covered(xml: string): string {
  const isCode = (digits: string) => hasHueIn(hslOf(digits.slice(0, -1)), { from: BAD.from, to: GOOD.to });
  return xml.replace(COLOR, (original, start: string, color: string) =>
    isCode(color) ? `${start}${COVER}${color}` : original,
  );
}

function hslOf(digits: string): Hsl {
  return rgbToHsl(...hexToRgb(digits));
}

function hasHueIn([turns, saturation]: Hsl, { from, to }: typeof BAD): boolean {
  const hue = turns * 360;
  return saturation > 0 && ((hue >= from && hue <= to) || hue - 360 >= from);
}

/** The minimum distance between two distinguishable colours of a chart. */
const MIN_DISTANCE = 60;
const THEME_COLOR = /<a:schemeClr val="(accent[1-6])"/g;

/**
 * Replaces colours of a chart that would look like another one by unused accents. A single colour that is neither the
 * theme's nor used elsewhere in the deck is kept: it highlights the subject of the chart, and texts may mention it.
 */
export function withDistinctColors(
  chartXml: string,
  replacements: ReadonlyMap<string, string>,
  theme: Readonly<Partial<Record<SchemeColorName, string>>>,
  ofDeck: ReadonlySet<string>,
): ReadonlyMap<string, string> {
  const series = (chartXml.match(SERIES) ?? []).join("");
  const vivid = [...collectExplicitColors([series]).keys()].filter((color) => !isNeutral(hslOf(color)));
  const slots = Array.from(series.matchAll(THEME_COLOR), ([, slot]) => slot as SchemeColorName);
  const isMark = slots.length > 0 && vivid.length === 1 && !ofDeck.has(vivid[0] ?? "");
  const accents = ACCENTS.flatMap((slot) => theme[slot] ?? []).map((color) => color.slice(-6).toUpperCase());
  const taken = slots.flatMap((slot) => theme[slot] ?? []);
  const own = new Map(replacements);
  for (const color of vivid) {
    const isFree = (choice: string) => taken.every((other) => colorDistance(other, choice) >= MIN_DISTANCE);
    const replacement = isMark ? undefined : [own.get(color) ?? color, ...accents].find(isFree);
    if (replacement) own.set(color, replacement);
    else own.delete(color);
    taken.push(replacement ?? color);
  }
  return own;
}
