/**
 * Maps the explicit colours of a deck to a new theme. Each colour keeps its luminance, so that all contrasts stay the
 * same: readable text remains readable, and faint text remains faint. Only the hue changes to one of the theme's, as
 * long as colours that are seen together can still be told apart.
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

/** A variant of a theme colour, with its saturation and lightness. */
export interface Shade {
  readonly slot: SchemeColorName;
  readonly saturation: number;
  readonly lightness: number;
  readonly color: string;
}

interface Scheme {
  /** The new theme's colours. */
  readonly colors: Readonly<Partial<Record<SchemeColorName, string>>>;
  /** The new theme's slots for the old colours of plain pages and plain text. */
  readonly fixed: ReadonlyMap<string, SchemeColorName>;
  /** Colours with a meaning, such as red for bad values. These aren't changed. */
  readonly kept: ReadonlySet<string>;
}

/** The least chroma of a colour that isn't grey. For colours lighter than `pale`, it is `paleChroma`. */
const TINTED = { chroma: 26, pale: 0.88, paleChroma: 9 };
/**
 * In degrees: colours with hues this close are shades of one colour. If possible, they all get the same hue of the
 * theme.
 */
const KIN = 20;
/** In degrees: a colour with a hue this close to one of the theme's gets that one. */
const ALIKE = 35;
/** In degrees: the difference from which on a hue looks like another one, such as a greenish blue. */
const SEEN_SHIFT = 15;
/** The greatest differences between theme colours that are shades of one colour, in degrees and in saturation. */
const FAMILY = { hue: 18, saturation: 0.3 };
/**
 * Two colours keep this `share` of their `colorDistance`, but need no more than `distance`, at which they are easy to
 * tell apart.
 */
const APART = { distance: 100, share: 0.6 };
/**
 * The least share of this distance with which a hue is chosen: `own` for the hue that similar colours already have,
 * `other` for all others. If no hue reaches `atLeast`, the old colour is kept.
 */
const ENOUGH = { own: 0.4, other: 0.8, atLeast: 0.5 };
/** The contrast below which two shades look the same. */
const SAME = 1.08;
/**
 * Greys are slightly tinted with the theme's text colour. Below the lightness `from`, the tint grows, and at `ink` it
 * is complete.
 */
const GREY = { saturation: 0.12, from: 0.3, ink: 0.12 };
/**
 * Describes muted colours, such as a slate blue for captions: they are neither saturated nor very dark, and the deck
 * has colours with `louder` times their chroma. They stay muted, so that they don't compete with the strong ones.
 */
const QUIET = { saturation: 0.3, darkest: 0.35, louder: 2 };
const STEPS = 12;
/** The luminance on which black and white text have the same contrast. */
const MIDDLE = 0.18;
/** By which contrasts a colour may become lighter or darker where no hue tells it apart. */
const STEPS_APART = [1 / 1.6, 1.6, 1 / 2.4, 2.4];
/** The same for tints as pale as `TINTED.pale`, which have to stay faint. */
const PALE_STEPS = [1 / 1.08, 1 / 1.16];

/** The theme colours that are shades of one colour, with their slots. */
type Family = readonly (readonly [SchemeColorName, string])[];

interface Placed {
  readonly color: string;
  readonly family?: Family | undefined;
}

/**
 * Returns the new colours by the old ones. Colours that aren't included stay as they are. Each list in `peers` has the
 * colours that are seen together in one role, such as the fills of a page, each as often as it occurs. The most
 * frequent colours are mapped first.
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
  const odd = oddFamilies(families);
  for (const color of byHue(byUse.flatMap(([each]) => (placed.has(each) ? [] : each)))) {
    const beside = new Set([...fixed.keys(), ...sides.flatMap((side) => (side.has(color) ? [...side] : []))]);
    const light = luminance(color) ?? 0;
    const choiceAt = (family: Family, at = light) => {
      const shade = shadeAt(at, family);
      const isOwn =
        (hueGap(color, shade.color) <= ALIKE && !odd.includes(family)) ||
        [...placed].some(([other, now]) => now.family === family && hueGap(color, other) <= KIN);
      const least = isOwn && at === light ? ENOUGH.own : ENOUGH.other;
      const clarity = clarityOf(shade.color, color, beside, placed);
      return {
        family,
        shade,
        clarity,
        isOwn,
        isClear: clarity >= least,
        shift: Math.floor(hueGap(color, shade.color) / SEEN_SHIFT),
      };
    };
    const choices = families
      .map((family) => choiceAt(family))
      .sort((a, b) => Number(b.isOwn) - Number(a.isOwn) || (a.isOwn ? a.shift - b.shift : 0));
    const isPale = hslOf(color)[2] > TINTED.pale;
    const steps = isPale ? PALE_STEPS : STEPS_APART;
    const others = () => stepsFrom(light, steps).flatMap((at) => families.map((family) => choiceAt(family, at)));
    const all = choices.some((one) => one.isClear) ? choices : [...choices, ...others()];
    const [clearest] = all.toSorted((a, b) => b.clarity - a.clarity);
    const choice =
      all.find((one) => one.isClear) ??
      (clearest && (isPale || clearest.clarity >= ENOUGH.atLeast) ? clearest : undefined);
    if (choice) moved.set(color, choice.shade);
    placed.set(color, { color: choice?.shade.color ?? color, family: choice?.family });
  }
  return moved;
}

/**
 * How well a new colour can be told apart from those beside it, from 0 to 1. Colours that were similar before may
 * remain so.
 */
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

/** Groups colours with similar hues, so that each group is mapped before the next one takes its hue. */
function byHue(colors: readonly string[]): string[] {
  const leads: string[] = [];
  const leadOf = (color: string) => {
    const lead = leads.find((each) => hueGap(each, color) <= KIN);
    if (lead === undefined) leads.push(color);
    return lead ?? color;
  };
  return [...groupBy(colors, leadOf).values()].flat();
}

/** Groups the theme's colours by hue. Groups with accents come first. */
function familiesOf(colors: Scheme["colors"]): Family[] {
  const families: Family[number][][] = [];
  for (const name of [...ACCENTS, "dk2"] as const) {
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

/**
 * In a theme of one colour, such as a blue one with a single teal, the families of other colours. A green deck would
 * otherwise stay green in it.
 */
function oddFamilies(families: readonly Family[]): Family[] {
  const all = families.flat().map(([, color]) => color);
  const kinOf = (color: string) => all.filter((other) => hueGap(color, other) <= KIN).length;
  const [main] = all.toSorted((a, b) => kinOf(b) - kinOf(a));
  return main && 2 * kinOf(main) > all.length
    ? families.filter((family) => family.every(([, color]) => hueGap(main, color) > KIN))
    : [];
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

/** The other luminances on which the same text, white or black, can be read. */
function stepsFrom(light: number, steps: readonly number[]): number[] {
  const isDark = light < MIDDLE;
  return steps
    .map((by) => by * (light + 0.05) - 0.05)
    .filter((each) => each > 0 && each < 1 && each < MIDDLE === isDark);
}

/** Returns a shade of a theme colour with the given luminance. */
function shadeAt(light: number, family: Family): Shade {
  const [[slot, own] = ["accent1", "#000000"] as const] = family.toSorted(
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
