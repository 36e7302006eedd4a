/**
 * Decides how the colours of a deck change with a new theme. References to the theme change by themselves, as in other
 * programs. All other colours change like the theme's colour to which they are most similar: a lighter shade of the old
 * colour becomes a lighter shade of the new one. Greys stay as they are.
 */
import {
  ACCENTS,
  chromaOf,
  colorDistance,
  hslOf,
  hslToRgb,
  hueDist,
  luminance,
  rgbToHex,
  type SchemeColorName,
} from "../../../../ooxml/drawing/portable.ts";
import { maxOf, sumOf } from "../../../../shared/index.ts";
import { BAD, GOOD, hasHueIn } from "./color-codings.ts";

/** A variant of a theme colour, with its saturation and lightness. */
export interface Shade {
  readonly slot: SchemeColorName;
  readonly saturation: number;
  readonly lightness: number;
  readonly color: string;
}

type ThemeColors = Readonly<Partial<Record<SchemeColorName, string>>>;

export interface Restyling {
  /** The old theme's colours. */
  readonly old: ThemeColors;
  /** The colours that the new theme changes. All others stay. */
  readonly colors: ThemeColors;
  /** The new theme's slots for the old colours of plain pages and plain text. */
  readonly fixed: ReadonlyMap<string, SchemeColorName>;
  /**
   * Colours that have a meaning in some places, such as red for bad values, with the share of their uses in which they
   * have it.
   */
  readonly codings: ReadonlyMap<string, number>;
  /** The area that each colour covers, in numbers of pages. */
  readonly areas: ReadonlyMap<string, number>;
}

export interface Palette {
  /** Whether references to this slot can simply take on the colour of the new theme. */
  follows(slot: SchemeColorName): boolean;
  /** The new colour, or undefined if it stays. */
  shadeFor(color: string): Shade | undefined;
}

/** A colour that is replaced by one of the new theme. Its shades are replaced by shades of the new colour. */
interface Change {
  readonly old: string;
  readonly slot: SchemeColorName;
  readonly now: string;
}

/** The minimum chroma of a colour that isn't grey. For colours lighter than `pale`, it is `paleChroma`. */
const TINTED = { chroma: 30, pale: 0.88, paleChroma: 9 };
/**
 * The minimum chroma and lightness of a striking colour. In a deck without strong colours, `share` of the highest
 * chroma is sufficient.
 */
const STRONG = { chroma: 60, share: 0.8, lightness: 0.2 };
/**
 * In degrees: the maximum difference between the hues of shades of the same colour. For dark and muted colours, it is
 * `muted`.
 */
const KIN = { all: 25, muted: 35 };
/** The `colorDistance` below which two colours are easily confused. */
const ALIKE = 90;
/** The distance below which two series of a chart can't be told apart. */
const CONFUSED = 60;
/** The weight of hues in the comparison of two colours. The rest is the weight of their lightness. */
const HUE_SHARE = 0.5;
/** The luminance that is added to both colours when their contrast is calculated. */
const DIMMEST = 0.05;
const STEPS = 12;
/** The factor by which the area of the theme's first accent counts more than that of other colours. */
const FIRST_ACCENT = 4;
/** The minimum weight of a shade that covers a large area, relative to all shades of its hue. */
const MUCH = 0.2;
/** The slots with the colours of pages. The colours of links aren't used for anything else. */
const COLORS_OF_PAGES = ["dk2", "lt2", ...ACCENTS] as const;
/**
 * The minimum share of uses in which the deck's main colour must have a meaning to count as a colour with one. For
 * other colours, a single use is sufficient.
 */
const MOSTLY = 0.5;
/** The minimum luminance of a fill that hardly stands out from white paper. */
const FAINT = 0.6;
/**
 * The maximum difference by which the level of a colour may rise. On a lighter colour, white words couldn't be read.
 */
const LIGHTER = 0.4;

/** The deck's main colour becomes the theme's first accent, and the others the accents that are most like them. */
export function paletteFor({ old, colors, fixed, codings, areas }: Restyling): Palette {
  const brand = colors.accent1;
  const [main, ...others] = familiesIn(areas, old.accent1);
  const isMain = (color: string) => main !== undefined && areKin(main.lead, color);
  const hasMeaning = (color: string) => (codings.get(color) ?? 0) >= (isMain(color) ? MOSTLY : Number.MIN_VALUE);

  function follows(slot: SchemeColorName): boolean {
    const [was, now] = [old[slot], colors[slot]];
    if (!was || slot === "lt1" || slot === "dk1") return true;
    if (!now) return !fixed.has(was) && !(brand && isTinted(was) && isMain(was));
    if (slot === "accent1" || !slot.startsWith("accent") || !isTinted(now)) return true;
    if (!isTinted(was) || fades(was, now) || isReversed(was, now)) return false;
    // In charts, the theme's accents tell the series apart, even if two of them have similar hues.
    const isMainColor = main !== undefined && colorDistance(was, main.lead) < ALIKE;
    return isMainColor ? areKin(now, brand ?? now) : !isConfused(slot, old, colors);
  }

  /** The changes of the theme's own colours, since the pages may contain copies of them. */
  const own = COLORS_OF_PAGES.flatMap((slot): Change[] => {
    const [was, now] = [old[slot], colors[slot]];
    return was && now && areas.has(was) && follows(slot) ? [{ old: was, slot, now }] : [];
  });
  const changes: Change[] = own.filter(({ old, now }) => isTinted(old) && isTinted(now) && !isMain(old));
  if (main && brand) {
    // The main colour of a deck has several shades. The change begins with the shade whose lightness is most similar to
    // that of the new colour.
    const [nearest = main.lead] = byLightness(main.strong, brand, (color) => color);
    changes.push(
      own.find(({ old, slot }) => slot === "accent1" && isMain(old)) ?? { old: nearest, slot: "accent1", now: brand },
    );
  }
  const changeFor = (color: string) =>
    byLightness(
      changes.filter((change) => areKin(change.old, color)),
      color,
      (change) => change.old,
    )[0];
  for (const { lead } of others) {
    if (changeFor(lead) || hasMeaning(lead)) continue;
    const isTaken = (now: string, distance: number) =>
      changes.some((change) => colorDistance(change.now, now) < distance);
    const choices = ACCENTS.slice(1).flatMap((slot) => {
      const now = colors[slot];
      if (!now || !isTinted(now) || isReversed(lead, now) || fades(lead, now) || isTaken(now, CONFUSED)) return [];
      return { change: { old: lead, slot, now }, cost: unlikeness(lead, now) + Number(isTaken(now, ALIKE)) };
    });
    const [choice] = choices.sort((a, b) => a.cost - b.cost);
    if (choice) changes.push(choice.change);
  }

  return {
    follows,
    shadeFor(color) {
      if (hasMeaning(color)) return undefined;
      const slot = fixed.get(color);
      if (slot) return shadeOf(slot, colors[slot] ?? color);
      const same = own.find((change) => change.old === color);
      if (same) return shadeOf(same.slot, same.now);
      const change = isTinted(color) ? changeFor(color) : undefined;
      return change && shadeLike(color, change);
    },
  };
}

/** Sorts by how close their lightness is to that of a colour. */
function byLightness<Item>(items: readonly Item[], color: string, colorOf: (item: Item) => string): Item[] {
  const gap = (item: Item) => Math.abs(levelOf(colorOf(item)) - levelOf(color));
  return items.toSorted((a, b) => gap(a) - gap(b));
}

interface Family {
  readonly lead: string;
  /** The shades of this hue that cover a large area. */
  readonly strong: readonly string[];
}

/**
 * Groups the striking colours by their hues. The group that covers the largest area is first, and the theme's first
 * accent counts more than other colours.
 */
function familiesIn(areas: ReadonlyMap<string, number>, accent = ""): Family[] {
  const medium = [...areas].filter(([color]) => isTinted(color) && (color === accent || isMedium(hslOf(color)[2])));
  const loudest = maxOf(
    medium.map(([color]) => chromaOf(color)),
    0,
  );
  const weights = medium
    .filter(([color]) => color === accent || chromaOf(color) >= Math.min(STRONG.chroma, STRONG.share * loudest))
    .map(([color, area]) => ({ color, weight: area * Math.max(chromaOf(color), STRONG.chroma) }))
    .sort((a, b) => b.weight - a.weight || (a.color < b.color ? -1 : 1));
  const families: (typeof weights)[] = [];
  for (const one of weights) {
    const family = families.find(([lead]) => lead && areKin(lead.color, one.color));
    if (family) family.push(one);
    else families.push([one]);
  }
  const weightOf = (family: typeof weights) =>
    sumOf(family.map(({ color, weight }) => (color === accent ? FIRST_ACCENT : 1) * weight));
  return families
    .sort((a, b) => weightOf(b) - weightOf(a))
    .map((family) => ({
      lead: family[0]?.color ?? "",
      strong: family.filter(({ weight }) => weight >= MUCH * weightOf(family)).map(({ color }) => color),
    }));
}

function isMedium(lightness: number): boolean {
  return lightness >= STRONG.lightness && lightness <= TINTED.pale;
}

/** How different two colours look, from 0 to 1. */
function unlikeness(one: string, other: string): number {
  return (
    (HUE_SHARE * hueGap(one, other)) / 180 + (1 - HUE_SHARE) * Math.min(1, Math.abs(levelOf(one) - levelOf(other)))
  );
}

/** Whether a warning in red would become an all-clear in green, or the other way round. */
function isReversed(was: string, now: string): boolean {
  const [before, after] = [hslOf(was), hslOf(now)];
  const greens = { from: GOOD.from, to: GOOD.to + KIN.all };
  return (hasHueIn(before, BAD) && hasHueIn(after, greens)) || (hasHueIn(before, GOOD) && hasHueIn(after, BAD));
}

/** Whether an accent would look like an earlier one from which it could be told apart. */
function isConfused(slot: SchemeColorName, old: ThemeColors, colors: ThemeColors): boolean {
  const distance = (other: SchemeColorName, { [slot]: own, [other]: another }: ThemeColors) =>
    own && another ? colorDistance(own, another) : Number.POSITIVE_INFINITY;
  const earlier = ACCENTS.filter((other) => other < slot);
  return earlier.some((other) => distance(other, colors) < CONFUSED && distance(other, old) >= ALIKE);
}

/** Whether a colour would no longer stand out from white paper, or white words from it. */
function fades(was: string, now: string): boolean {
  const isFaint = (luminance(now) ?? 0) > FAINT && (luminance(was) ?? 0) <= FAINT;
  return isFaint || levelOf(now) - levelOf(was) > LIGHTER;
}

function isTinted(color: string): boolean {
  return chromaOf(color) >= (hslOf(color)[2] > TINTED.pale ? TINTED.paleChroma : TINTED.chroma);
}

function areKin(one: string, other: string): boolean {
  const gap = hueGap(one, other);
  return gap <= KIN.all || (gap <= KIN.muted && colorDistance(one, other) < ALIKE);
}

function hueGap(one: string, other: string): number {
  return hueDist(360 * hslOf(one)[0], 360 * hslOf(other)[0]);
}

function shadeOf(slot: SchemeColorName, color: string): Shade {
  const [, saturation, lightness] = hslOf(color);
  return { slot, saturation, lightness, color };
}

/** The shade of a new colour that corresponds to a shade of the old one. */
function shadeLike(color: string, { old, slot, now }: Change): Shade {
  const [hue, saturation] = hslOf(now);
  const share = Math.min(1, hslOf(color)[1] / hslOf(old)[1]);
  return atLight(slot, hue, saturation * share, lightOf(bent(levelOf(color), levelOf(old), levelOf(now))));
}

/** A colour's luminance on a scale on which equal steps are equal contrasts, from 0 for black to 1 for white. */
function levelOf(color: string): number {
  return Math.log((luminance(color) ?? 0) / DIMMEST + 1) / Math.log(1 / DIMMEST + 1);
}

function lightOf(level: number): number {
  return DIMMEST * ((1 / DIMMEST + 1) ** level - 1);
}

/** Changes a level in the same way as `from` changes to `to`. Black and white stay the same. */
function bent(level: number, from: number, to: number): number {
  return level <= from ? (level / from) * to : 1 - ((1 - level) / (1 - from)) * (1 - to);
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
