/**
 * Maps the explicit colours of a deck to a new theme. The deck's main colour becomes the theme's first accent, as far as
 * text on it stays readable. Each other colour keeps its luminance, so that contrasts stay the same, and only gets one
 * of the theme's hues, as long as colours that are seen together can still be told apart.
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
import { clamp, groupBy, maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import { BAD, GOOD, hasHueIn } from "./color-codings.ts";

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
/** In degrees: the theme's colours with hues this close to its first accent may become the deck's main colour. */
const HOME = 25;
/** In degrees: a colour with a hue this close to one of the theme's gets that one. */
const ALIKE = 35;
/**
 * A colour isn't replaced by a similar hue with much less chroma, such as orange by brown. This is the maximum ratio.
 */
const MUTED = 3;
/** In degrees: the minimum difference at which a hue looks like another one, as a greenish blue does. */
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
/** How far the main colour is moved to the luminance of the theme's colour. The first possible value is used. */
const SHIFTS = [1, 0.9, 0.8, 0.7, 0.6, 0.5, 0.4, 0.3, 0.2, 0.1];
/** The luminance that is added to both colours in a contrast. */
const DIMMEST = 0.05;
/** The greatest contrast between two shades that people call by the same name, such as "yellow". */
const SAME_NAME = 1.6;
/** The area in pages of a colour that only occurs in layouts. */
const UNSEEN = 0.0001;
const STEPS = 12;
/**
 * Luminances: fills usually have white text up to `white`, and on those up to `easy`, it is easy to read. On lighter
 * fills, text is dark. From `faint` on, a fill hardly stands out from white paper.
 */
const GROUND = { easy: 0.16, white: 0.4, faint: 0.7 };
/**
 * If no hue can be told apart from the neighbouring colours, the colour becomes lighter or darker by one of these
 * contrasts.
 */
const STEPS_APART = [1 / 1.6, 1.6, 1 / 2.4, 2.4];
/** The same contrasts for colours that are at least as light as `TINTED.pale`, and must stay light. */
const PALE_STEPS = [1 / 1.08, 1 / 1.16];

/** The theme colours that are shades of one colour, with their slots. */
type Family = readonly (readonly [SchemeColorName, string])[];

interface Placed {
  readonly color: string;
  readonly family?: Family | undefined;
}

/**
 * Returns the new colours by the old ones. Colours that aren't included stay as they are. Each set in `sides` has the
 * colours that are seen together in one role, such as the fills of a page, and `areas` says how much each colour covers.
 *
 * The deck's main hue becomes that of the theme's first accent. The other hues follow, the most prominent first, and
 * greys remain greys.
 */
export function movedPalette(
  all: ReadonlySet<string>,
  sides: readonly ReadonlySet<string>[],
  areas: ReadonlyMap<string, number>,
  { colors, fixed, kept }: Scheme,
): Map<string, Shade> {
  const weights = new Map([...all].map((color) => [color, (areas.get(color) ?? UNSEEN) * chromaOf(color)]));
  const byWeight = [...weights].sort(([a, aWeight], [b, bWeight]) => bWeight - aWeight || (a < b ? -1 : 1));
  const loudest = maxOf([...all].map(chromaOf), 0);
  const isQuiet = (color: string) => {
    const [, saturation, lightness] = hslOf(color);
    return saturation < QUIET.saturation && lightness > QUIET.darkest && loudest >= QUIET.louder * chromaOf(color);
  };
  const moved = new Map<string, Shade>();
  const placed = new Map<string, Placed>([...kept].map((color) => [color, { color }]));
  const place = (color: string, shade: Shade | undefined, family?: Family) => {
    if (shade) moved.set(color, shade);
    placed.set(color, { color: shade?.color ?? color, family });
  };
  for (const [color] of byWeight) {
    const slot = fixed.get(color);
    if (slot) place(color, shadeOf(slot, colors[slot] ?? color));
    else if (!placed.has(color) && (!isTinted(color) || isQuiet(color))) place(color, greyOf(colors, color));
  }

  const families = familiesOf(colors);
  const [main = [], ...others] = byHue(byWeight.filter(([color]) => !placed.has(color)));
  const homes = families.filter(([first]) => first && hueGap(first[1], colors.accent1 ?? first[1]) <= HOME);
  const lights = lightsToward(main, families[0]);
  for (const color of [...main, ...others.flat()]) {
    const beside = new Set([...fixed.keys(), ...sides.flatMap((side) => (side.has(color) ? [...side] : []))]);
    const light = lights.get(color) ?? luminance(color) ?? 0;
    const choice = bestChoice({ color, light, beside, placed, isMain: main.includes(color) }, families, homes);
    place(color, choice?.shade, choice?.family);
  }
  return moved;
}

/** A colour that needs a new one. */
interface Sought {
  readonly color: string;
  /** The luminance that the new colour should have. */
  readonly light: number;
  /** The old colours from which it must be told apart. */
  readonly beside: ReadonlySet<string>;
  /** The new colours that were chosen so far, by the old ones. */
  readonly placed: ReadonlyMap<string, Placed>;
  readonly isMain: boolean;
}

/** A possible new colour. */
interface Choice {
  readonly family: Family;
  readonly shade: Shade;
  readonly clarity: number;
  /** Whether similar colours have this hue already, or the old colour is similar to it. */
  readonly isOwn: boolean;
  readonly isClear: boolean;
  /** How much the hue changes, in steps that people notice. */
  readonly shift: number;
}

/** Chooses the new colour. If no hue is clear enough, other luminances are tried. Undefined if the old colour stays. */
function bestChoice(sought: Sought, families: readonly Family[], homes: readonly Family[]): Choice | undefined {
  const { color, light, isMain } = sought;
  const eligible = isMain ? homes : families.filter((family) => !isReversed(color, family));
  const choicesAmong = (some: readonly Family[]) =>
    some
      .map((family) => choiceOf(sought, family))
      .sort((a, b) => Number(b.isOwn) - Number(a.isOwn) || (a.isOwn ? a.shift - b.shift : b.clarity - a.clarity));
  const choices = choicesAmong(eligible);
  const isPale = hslOf(color)[2] > TINTED.pale;
  const stepped = () =>
    stepsFrom(light, isPale ? PALE_STEPS : STEPS_APART).flatMap((at) =>
      eligible.map((family) => choiceOf(sought, family, at)),
    );
  const elsewhere = () => (isMain && !isPale ? choicesAmong(families) : []);
  const all = choices.some((one) => one.isClear) ? choices : [...choices, ...stepped(), ...elsewhere()];
  const [clearest] = all.toSorted((a, b) => b.clarity - a.clarity);
  return (
    all.find((one) => one.isClear) ??
    (clearest && (isPale || isMain || clearest.clarity >= ENOUGH.atLeast) ? clearest : undefined)
  );
}

function choiceOf({ color, light, beside, placed, isMain }: Sought, family: Family, at = light): Choice {
  const shade = shadeAt(at, family);
  const sharers = [...placed].flatMap(([other, now]) => (now.family === family ? other : []));
  const isOwn =
    sharers.some((other) => areKin(color, other)) ||
    (hueGap(color, shade.color) <= (sharers.length > 0 ? KIN : ALIKE) &&
      MUTED * chromaOf(shade.color) >= chromaOf(color));
  const least = isOwn && at === light ? ENOUGH.own : ENOUGH.other;
  const clarity = clarityOf(shade.color, color, beside, placed);
  return {
    family,
    shade,
    clarity,
    isOwn,
    isClear: clarity >= least && (isOwn || isMain || isNatural(family, at)),
    shift: Math.floor(hueGap(color, shade.color) / SEEN_SHIFT),
  };
}

/**
 * The new luminances of the main hue's colours. The most frequent colour gets the luminance of the theme's colour, as
 * far as text on all of them can still be read. The others keep their order.
 */
function lightsToward(main: readonly string[], family: Family | undefined): Map<string, number> {
  const strong = main.find((color) => hslOf(color)[2] <= TINTED.pale) ?? "";
  const [from, to] = [luminance(strong), luminance(family?.[0]?.[1] ?? "")];
  // Dark text on a light colour would be lost on the way to a dark one.
  if (from === undefined || to === undefined || (from > GROUND.white && to <= GROUND.white)) return new Map();
  const [level, aim] = [levelOf(from), levelOf(to)];
  const shifts = SHIFTS.map((share) =>
    main.map((color) => {
      const old = luminance(color) ?? 0;
      return { color, old, now: lightOf(bent(levelOf(old), level, level + share * (aim - level))) };
    }),
  );
  const fit = shifts.find((lights) => lights.every(({ old, now }) => keepsText(old, now))) ?? [];
  return new Map(fit.map(({ color, now }) => [color, now]));
}

/** Whether the text on a fill can still be read when the fill gets another luminance. */
function keepsText(old: number, now: number): boolean {
  return old <= GROUND.white ? now <= Math.max(old, GROUND.easy) : now > GROUND.white;
}

/** A luminance on a scale on which equal steps are equal contrasts, from 0 for black to 1 for white. */
function levelOf(light: number): number {
  return Math.log(light / DIMMEST + 1) / Math.log(1 / DIMMEST + 1);
}

function lightOf(level: number): number {
  return DIMMEST * ((1 / DIMMEST + 1) ** level - 1);
}

/** Moves a level in the same way as `from` is moved to `to`. Black and white don't change. */
function bent(level: number, from: number, to: number): number {
  return level <= from ? (level / from) * to : 1 - ((1 - level) / (1 - from)) * (1 - to);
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

/** Groups colours with similar hues. The group with the most colour on the pages comes first. */
function byHue(weights: readonly (readonly [string, number])[]): string[][] {
  const leads: string[] = [];
  const leadOf = ([color]: readonly [string, number]) => {
    const lead = leads.find((each) => areKin(each, color));
    if (lead === undefined) leads.push(color);
    return lead ?? color;
  };
  const weightOf = (group: typeof weights) => sumOf(group.map(([, weight]) => weight));
  const groups = [...groupBy(weights, leadOf).values()];
  const [main] = groups.toSorted((a, b) => weightOf(b) - weightOf(a));
  return groups
    .toSorted((a, b) => Number(b === main) - Number(a === main))
    .map((group) => group.map(([color]) => color));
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

/** Whether the new colour would have the opposite meaning, as green instead of red. */
function isReversed(color: string, [first]: Family): boolean {
  const greens = { from: GOOD.from, to: GOOD.to + KIN };
  return hasHueIn(hslOf(color), BAD) && first !== undefined && hasHueIn(hslOf(first[1]), greens);
}

/** Whether a theme colour still looks like itself with this luminance. A dark yellow, for example, is brown. */
function isNatural(family: Family, light: number): boolean {
  return family.some(([, own]) => (luminance(own) ?? 0) <= light || contrastRatio(own, light) <= SAME_NAME);
}

function isTinted(color: string): boolean {
  return chromaOf(color) >= (hslOf(color)[2] > TINTED.pale ? TINTED.paleChroma : TINTED.chroma);
}

/** Whether two colours look like shades of one colour. For dark and muted colours, their hues can differ more. */
function areKin(one: string, other: string): boolean {
  const gap = hueGap(one, other);
  return gap <= KIN || (gap <= ALIKE && colorDistance(one, other) < APART.distance);
}

function hueGap(one: string, other: string): number {
  return hueDist(360 * hslOf(one)[0], 360 * hslOf(other)[0]);
}

function shadeOf(slot: SchemeColorName, color: string): Shade {
  const [, saturation, lightness] = hslOf(color);
  return { slot, saturation, lightness, color };
}

/** Other luminances with which the text on the colour can still be read. */
function stepsFrom(light: number, steps: readonly number[]): number[] {
  return steps
    .map((by) => by * (light + DIMMEST) - DIMMEST)
    .filter((each) => each > 0 && each < Math.max(light, GROUND.faint) && keepsText(light, each));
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

/** A grey or muted colour in the new theme. Undefined if the theme has no colour for it. */
function greyOf({ dk1, accent1 }: Scheme["colors"], color: string): Shade | undefined {
  const slot = dk1 ? "dk1" : "accent1";
  const tint = dk1 ?? (isTinted(color) ? accent1 : undefined);
  if (!tint) return undefined;
  const [hue, saturation] = hslOf(tint);
  const [, ownSaturation] = hslOf(color);
  const darkness = dk1 ? clamp((GREY.from - hslOf(color)[2]) / (GREY.from - GREY.ink), 0, 1) : 0;
  const touch = Math.min(saturation, isTinted(color) ? ownSaturation : GREY.saturation);
  return atLight(slot, hue, touch + darkness * (saturation - touch), luminance(color) ?? 0);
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
