/**
 * Moves a deck's own palette to another theme. Each colour keeps its luminance, and with it every contrast that it has: what
 * could be read still can, and what was hidden stays hidden. Only its hue becomes one of the theme's, as long as colours
 * that are seen together can still be told apart.
 */
import {
  ACCENTS,
  chromaOf,
  colorDistance,
  contrastRatio,
  hslOf,
  hslToRgb,
  hueDist,
  luminance,
  rgbToHex,
  type SchemeColorName,
} from "../../../../ooxml/drawing/portable.ts";
import { clamp, groupBy, maxOf, minOf } from "../../../../shared/index.ts";

/** A colour of the theme, with what changes its saturation and its lightness. */
export interface Shade {
  readonly slot: SchemeColorName;
  readonly saturation: number;
  readonly lightness: number;
  readonly color: string;
}

interface Scheme {
  /** The new theme's colours. */
  readonly colors: Readonly<Partial<Record<SchemeColorName, string>>>;
  /** The theme's slots by the old colours of paper and ink, which pages and texts without a colour of their own have. */
  readonly fixed: ReadonlyMap<string, SchemeColorName>;
  /** Colours that have a meaning, and stay. */
  readonly kept: ReadonlySet<string>;
}

/** The chroma from which on a colour has a hue, and a pale one, by its lightness. */
const TINTED = { chroma: 26, pale: 0.88, paleChroma: 9 };
/** In degrees. Colours with hues this close count as shades of one, and take one hue of the theme if they can. */
const KIN = 20;
/** In degrees. A colour with a hue this close to the theme's has that already. */
const ALIKE = 35;
/** The differences of the theme's colours up to which they are shades of one, in degrees and in saturation. */
const FAMILY = { hue: 18, saturation: 0.3 };
/** The `colorDistance` from which on two colours are told apart at a glance, and the share of it that a pair has to keep. */
const APART = { distance: 100, share: 0.6 };
/**
 * The share of that distance with which a hue is good enough: less for the one that the shades of a colour have already.
 * Where even the clearest has less than the last, the old colour is better.
 */
const ENOUGH = { own: 0.4, other: 0.8, atLeast: 0.5 };
/** The contrast below which two shades are the same to the eye. */
const SAME = 1.08;
/** Greys have a touch of the theme's ink, and near-blacks all of it. */
const GREY = { saturation: 0.12, from: 0.3, ink: 0.12 };
/**
 * A quiet colour, such as a slate blue for captions, is neither strong nor very dark, beside others with so many times
 * its chroma. It stays quiet, or it would call as loud as those that it makes room for.
 */
const QUIET = { saturation: 0.3, darkest: 0.35, louder: 2 };
const STEPS = 12;

/** Shades of one colour of the theme, by their slots. */
type Family = readonly (readonly [SchemeColorName, string])[];

interface Placed {
  readonly color: string;
  readonly family?: Family | undefined;
}

/**
 * The new colour of each old one. One that isn't there stays as it is. `peers` are the colours that are seen side by side
 * in one role, such as the fills of a page, each as often as it occurs; the most used ones choose first.
 */
export function movedPalette(
  all: readonly string[],
  peers: readonly (readonly string[])[],
  { colors, fixed, kept }: Scheme,
): Map<string, Shade> {
  const counts = new Map(all.map((color) => [color, 0]));
  for (const color of peers.flat()) counts.set(color, (counts.get(color) ?? 0) + 1);
  const byUse = [...counts].sort(([a, aCount], [b, bCount]) => bCount - aCount || (a < b ? -1 : 1));
  const loudest = maxOf([...counts.keys()].map(chromaOf), 0);
  const isQuiet = (color: string) => {
    const [, saturation, lightness] = hslOf(color);
    return saturation < QUIET.saturation && lightness > QUIET.darkest && loudest >= QUIET.louder * chromaOf(color);
  };
  const moved = new Map<string, Shade>();
  for (const [color] of byUse) {
    const slot = fixed.get(color);
    if (slot) moved.set(color, shadeOf(slot, colors[slot] ?? color));
    else if ((!isTinted(color) || isQuiet(color)) && colors.dk1) moved.set(color, greyOf(colors.dk1, color));
  }
  const placed = new Map<string, Placed>([...moved, ...[...kept].map((color) => [color, { color }] as const)]);
  const sides = peers.map((side) => new Set(side));
  const families = familiesOf(colors);
  for (const color of byHue(byUse.flatMap(([each]) => (placed.has(each) ? [] : each)))) {
    const beside = new Set(sides.flatMap((side) => (side.has(color) ? [...side] : [])));
    const isOwn = (family: Family) =>
      hueGap(color, family[0]?.[1] ?? color) <= ALIKE ||
      [...placed].some(([other, now]) => now.family === family && hueGap(color, other) <= KIN);
    const own = families.filter(isOwn);
    const choices = [...own, ...families.filter((family) => !own.includes(family))].map((family) => {
      const shade = shadeLike(color, family);
      return { family, shade, clarity: clarityOf(shade.color, color, beside, placed) };
    });
    const clear = choices.find(({ family, clarity }) => clarity >= (own.includes(family) ? ENOUGH.own : ENOUGH.other));
    const [clearest] = choices.toSorted((a, b) => b.clarity - a.clarity);
    const choice = clear ?? (clearest && clearest.clarity >= ENOUGH.atLeast ? clearest : undefined);
    if (choice) moved.set(color, choice.shade);
    placed.set(color, { color: choice?.shade.color ?? color, family: choice?.family });
  }
  return moved;
}

/** How well a new colour is told apart from those beside it, from 0 to 1, given how well the old one was. */
function clarityOf(
  shade: string,
  old: string,
  beside: ReadonlySet<string>,
  placed: ReadonlyMap<string, Placed>,
): number {
  const shares = [...beside].flatMap((other) => {
    const now = placed.get(other);
    const wanted = Math.min(APART.distance, APART.share * colorDistance(old, other));
    return now && wanted > 0 ? colorDistance(shade, now.color) / wanted : [];
  });
  return minOf(shares, 1);
}

/** Brings the shades of each colour together, so that they find the theme's hue free. */
function byHue(colors: readonly string[]): string[] {
  const leads: string[] = [];
  const leadOf = (color: string) => {
    const lead = leads.find((each) => hueGap(each, color) <= KIN);
    if (lead === undefined) leads.push(color);
    return lead ?? color;
  };
  return [...groupBy(colors, leadOf).values()].flat();
}

/** The theme's hues, each with the slots that are its shades. The accents' come first. */
function familiesOf(colors: Scheme["colors"]): Family[] {
  const families: Family[number][][] = [];
  for (const name of [...ACCENTS, "dk2", "folHlink"] as const) {
    const color = colors[name];
    if (!color) continue;
    const family = families.find(([first]) => {
      const [, own = color] = first ?? [];
      return hueGap(own, color) <= FAMILY.hue && Math.abs(hslOf(own)[1] - hslOf(color)[1]) <= FAMILY.saturation;
    });
    if (family) family.push([name, color]);
    else if (name.startsWith("accent") || families.length > 0) families.push([[name, color]]);
  }
  return families;
}

function isTinted(color: string): boolean {
  return chromaOf(color) >= (hslOf(color)[2] > TINTED.pale ? TINTED.paleChroma : TINTED.chroma);
}

function hueGap(one: string, other: string): number {
  return hueDist(360 * hslOf(one)[0], 360 * hslOf(other)[0]);
}

function shadeOf(slot: SchemeColorName, color: string): Shade {
  const [, saturation, lightness] = hslOf(color);
  return { slot, saturation, lightness, color };
}

/** The shade of a family that has the luminance of a colour. */
function shadeLike(color: string, family: Family): Shade {
  const light = luminance(color) ?? 0;
  const [[slot, own] = ["accent1", color] as const] = family.toSorted(
    ([, a], [, b]) => contrastRatio(a, light) - contrastRatio(b, light),
  );
  if (contrastRatio(own, light) < SAME) return shadeOf(slot, own);
  const [hue, saturation] = hslOf(own);
  return atLight(slot, hue, saturation, light);
}

function greyOf(ink: string, color: string): Shade {
  const [hue, saturation] = hslOf(ink);
  const [, ownSaturation] = hslOf(color);
  const darkness = clamp((GREY.from - hslOf(color)[2]) / (GREY.from - GREY.ink), 0, 1);
  const touch = Math.min(saturation, isTinted(color) ? ownSaturation : GREY.saturation);
  return atLight("dk1", hue, touch + darkness * (saturation - touch), luminance(color) ?? 0);
}

function atLight(slot: SchemeColorName, hue: number, saturation: number, light: number): Shade {
  const shade = (lightness: number) => rgbToHex(...hslToRgb(hue, saturation, lightness));
  let [low, high] = [0, 1];
  for (let step = 0; step < STEPS; step++) {
    const middle = (low + high) / 2;
    if ((luminance(shade(middle)) ?? 0) < light) low = middle;
    else high = middle;
  }
  return { slot, saturation, lightness: high, color: shade(high) };
}
