/**
 * Decides how the colours of a deck change with a new theme. References to the theme change by themselves, as in other
 * programs, unless white words could no longer be read on them, or pale cards would become bright. All other colours
 * change like the theme's colour to which they are most similar: a lighter shade of the old colour becomes a lighter
 * shade of the new one. Greys stay as they are.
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
import { clamp, maxOf, minOf, sumOf } from "../../../../shared/index.ts";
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
  /** The colour of dark pages, which stays. */
  readonly darkPage?: string | undefined;
}

export interface Palette {
  /**
   * The colours of the new theme that weren't specified, but change with its main colour. References to them can stay, and
   * take on the colours of later themes.
   */
  readonly derived: ThemeColors;
  /** Whether references to this slot can simply take on the colour of the new theme. */
  follows(slot: SchemeColorName): boolean;
  /** The new colour, or undefined if it stays. */
  shadeFor(color: string): Shade | undefined;
  /** The new colour for a theme colour to which slides refer, or for a shade of it. Undefined for shades of greys. */
  tintOf(slot: SchemeColorName, color: string): Shade | undefined;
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
 * The minimum chroma and lightness of a striking colour. For one with this chroma, such as navy, the lightness `dark` is
 * sufficient. In a deck without strong colours, `share` of the highest chroma is.
 */
const STRONG = { chroma: 60, share: 0.8, lightness: 0.2, dark: 0.12 };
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
/** In degrees: how much the hue of any colour differs from grey. */
const GREY_GAP = 90;
const GREY = "#808080";
/** The luminance that is added to both colours when their contrast is calculated. */
const DIMMEST = 0.05;
const STEPS = 12;
/** The highest value of a channel. */
const CHANNEL = 255;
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
/** The maximum luminance of fills on which white words can be read, and of fills that have white words all the same. */
const BELOW_WHITE = { readable: 0.295, usual: 0.62 };
/** The hues in degrees of colours that can't be darkened: a dark yellow isn't called yellow. */
const YELLOW = { from: 38, to: 70 };
/** Colours below and above these levels keep their lightness, such as dark bars and pale cards. */
const [DARK, PALE] = [0.15, 0.93];
/** The level below which large areas are the deck's dark backgrounds, such as title bars. */
const DARK_GROUND = 0.3;
/** The difference in level below which shades of a dark page's colour belong to the page, such as its cards. */
const CARD = 0.12;
/** The differences in level between the shades that are used if a theme has too few colours. */
const SPREAD = [0, -0.15, 0.15, -0.3, 0.3, -0.45];

/** The deck's main colour becomes the theme's first accent, and the others the accents that are most like them. */
export function paletteFor({ old, colors, fixed, codings, areas, darkPage }: Restyling): Palette {
  const brand = colors.accent1;
  const striking = strikingColors(areas, old.accent1);
  const [main] = familiesOf(striking);
  const isMain = (color: string) => main !== undefined && areKin(main.lead, color);
  const hasMeaning = (color: string) => (codings.get(color) ?? 0) >= (isMain(color) ? MOSTLY : Number.MIN_VALUE);
  const others = familiesOf(striking.filter(({ color }) => !isMain(color) && !hasMeaning(color)));

  function follows(slot: SchemeColorName): boolean {
    const [was, now] = [old[slot], colors[slot]];
    if (!was || !now || slot === "lt1" || slot === "dk1") return true;
    if (slot === "accent1") return !isTinted(was) || !areas.has(was) || !main || isMain(was);
    return !slot.startsWith("accent") || !isTinted(now) || isSuccessor(slot, was, now);
  }

  /** Whether a slot's new colour can stand for the old one. */
  function isSuccessor(slot: SchemeColorName, was: string, now: string): boolean {
    if (isReversed(was, now) && hasMeaning(was)) return false;
    // In charts, the theme's accents tell the series apart, even if two of them have similar hues.
    const isMainColor = main !== undefined && !isMain(old.accent1 ?? "") && colorDistance(was, main.lead) < ALIKE;
    return isMainColor ? areKin(now, brand ?? now) : !isConfused(slot, old, colors);
  }

  /** The changes of the theme's own colours, since the pages may contain copies of them. */
  const own = COLORS_OF_PAGES.flatMap((slot): Change[] => {
    const [was, now] = [old[slot], colors[slot]];
    return was && now && areas.has(was) && follows(slot) ? [{ old: was, slot, now: belowWhite(was, now) }] : [];
  });
  const changes: Change[] = own.filter(
    ({ old, slot }) => isTinted(old) && !isMain(old) && (slot.startsWith("accent") || (slot === "dk2" && brand)),
  );
  if (main && brand) {
    // The main colour of a deck has several shades. If the new colour is brighter, the change begins with the shade whose
    // lightness is most similar, so that dark areas stay dark.
    const isBrighter = levelOf(brand) > levelOf(main.lead);
    const [nearest = main.lead] = isBrighter ? byLightness(main.strong, brand, (color) => color) : [];
    changes.push(
      own.find(({ old, slot }) => slot === "accent1" && isMain(old)) ?? { old: nearest, slot: "accent1", now: brand },
    );
  }
  // Without a new main colour, the theme's colours that weren't sent stay, and so do their shades.
  const kept = (brand ? [] : COLORS_OF_PAGES).flatMap((slot): Change[] => {
    const color = old[slot];
    return color && !colors[slot] && isTinted(color) ? [{ old: color, slot, now: color }] : [];
  });
  function changeFor(color: string): Change | undefined {
    const change = nearestChange(color);
    return change && kept.includes(change) ? undefined : change;
  }
  function nearestChange(color: string): Change | undefined {
    const related = [...kept, ...changes].filter((change) => areKin(change.old, color));
    // The lightness of a pale colour doesn't tell of which colour it is a shade.
    const isPale = hslOf(color)[2] > TINTED.pale;
    const gap = ({ old }: Change) =>
      hueGap(old, color) / KIN.all + (isPale ? 0 : Math.abs(levelOf(old) - levelOf(color)));
    const [nearest] = related.toSorted((a, b) => gap(a) - gap(b));
    // Dark areas that are larger than those of the similar colour aren't shades of it, but the deck's title bars.
    const isLarger = nearest && (areas.get(color) ?? 0) > (areas.get(nearest.old) ?? 0);
    const isBar = isLarger && nearest.slot !== "accent1" && levelOf(color) < DARK_GROUND;
    return isBar && brand ? { old: color, slot: "accent1", now: darkerStep(brand, levelOf(color)) } : nearest;
  }
  for (const { lead, strong } of others) {
    const change = changeFor(lead);
    // A theme colour that hardly occurs doesn't decide how strong the others become.
    if (change && !strong.includes(change.old)) changes.push({ ...change, old: lead });
  }
  const free = brand ? others.filter(({ lead }) => !changeFor(lead)) : [];
  // The theme's own colours go first, so that shades of them are only used for what is left.
  for (const offer of [ownColors, shades]) {
    for (;;) {
      const taken = [main, ...others].flatMap((family) => (family && !free.includes(family) ? family.strong : []));
      const offers = free.map(({ lead }) => offer(lead, colors, [...own, ...changes]));
      const shown = taken.map((color) => shadeFor(color)?.color ?? color);
      // If the theme has fewer colours than the deck, those that cover the largest areas get them.
      const change = bestOf(offers.slice(0, offers[0]?.length).flat(), shown) ?? bestOf(offers.flat(), shown);
      if (!change) break;
      changes.push(change);
      free.splice(
        free.findIndex(({ lead }) => lead === change.old),
        1,
      );
    }
  }

  function shadeFor(color: string): Shade | undefined {
    if (hasMeaning(color) || (darkPage && isCardOn(darkPage, color))) return undefined;
    const slot = fixed.get(color);
    if (slot) return shadeOf(slot, colors[slot] ?? color);
    const same = own.find((change) => change.old === color);
    if (same) return shadeOf(same.slot, same.now);
    const change = isTinted(color) ? changeFor(color) : undefined;
    return change && shadeLike(color, change);
  }

  const derived: Partial<Record<SchemeColorName, string>> = {};
  for (const slot of COLORS_OF_PAGES) {
    const was = old[slot];
    if (!was || colors[slot]) continue;
    const now = shadeFor(was)?.color ?? was;
    const next = { ...old, ...colors, ...derived, [slot]: now };
    // Charts may have any of the accents side by side.
    const isLost = brand && slot.startsWith("accent") && isConfused(slot, old, next);
    const taken = ACCENTS.flatMap((other) => (colors[other] ?? derived[other]) || []);
    const color = (isLost && bestOf(shades(was, colors), taken)?.now) || now;
    if (color !== was) derived[slot] = color;
  }

  return {
    derived,
    follows,
    shadeFor,
    tintOf(slot, color) {
      const [was, now] = [old[slot], colors[slot] ?? derived[slot]];
      if (was === color) return now && slot.startsWith("accent") ? shadeOf(slot, belowWhite(was, now)) : undefined;
      return was && now && isTinted(was) && chromaOf(color) >= TINTED.paleChroma
        ? shadeLike(color, { old: was, slot, now })
        : undefined;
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

interface Striking {
  readonly color: string;
  readonly weight: number;
}

/**
 * The striking colours, by the area that they cover and their strength. The theme's first accent counts more than other
 * colours.
 */
function strikingColors(areas: ReadonlyMap<string, number>, accent = ""): Striking[] {
  const isNavy = (color: string) => hslOf(color)[2] >= STRONG.dark && chromaOf(color) >= STRONG.chroma;
  const medium = [...areas].filter(
    ([color]) =>
      isTinted(color) &&
      (color === accent || isMedium(hslOf(color)[2]) || (isNavy(color) && hslOf(color)[2] < STRONG.lightness)),
  );
  const loudest = maxOf(
    medium.map(([color]) => chromaOf(color)),
    0,
  );
  const isStriking = (color: string) =>
    color === accent || chromaOf(color) >= Math.min(STRONG.chroma, STRONG.share * loudest);
  return medium
    .filter(([color]) => isStriking(color))
    .map(([color, area]) => ({
      color,
      weight: (color === accent ? FIRST_ACCENT : 1) * area * Math.max(chromaOf(color), STRONG.chroma),
    }));
}

/** Groups colours by their hues, the heaviest group first. */
function familiesOf(colors: readonly Striking[]): Family[] {
  const families: Striking[][] = [];
  for (const one of colors.toSorted((a, b) => b.weight - a.weight || (a.color < b.color ? -1 : 1))) {
    const family = families.find(([lead]) => lead && areKin(lead.color, one.color));
    if (family) family.push(one);
    else families.push([one]);
  }
  const weightOf = (family: readonly Striking[]) => sumOf(family.map(({ weight }) => weight));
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
  const hues = isTinted(other) ? hueGap(one, other) : GREY_GAP;
  return (HUE_SHARE * hues) / 180 + (1 - HUE_SHARE) * Math.min(1, Math.abs(levelOf(one) - levelOf(other)));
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

/** The change to the most similar colour that can be told apart from those that are taken. */
function bestOf(changes: readonly Change[], taken: readonly string[]): Change | undefined {
  const distance = ({ now }: Change) =>
    minOf(
      taken.map((other) => colorDistance(other, now)),
      Infinity,
    );
  const cost = (change: Change) =>
    unlikeness(change.old, change.now) + Math.max(0, (ALIKE - distance(change)) / (ALIKE - CONFUSED));
  return changes
    .filter((change) => !isReversed(change.old, change.now) && distance(change) >= CONFUSED)
    .toSorted((a, b) => cost(a) - cost(b))[0];
}

/** The theme's colours besides the first accent and those that others have become. */
function ownColors(lead: string, colors: ThemeColors, changes: readonly Change[]): Change[] {
  return (["dk2", ...ACCENTS.slice(1)] as const).flatMap((slot) => {
    const color = colors[slot];
    if (!color || color === colors.accent1 || changes.some((change) => change.slot === slot)) return [];
    return { old: lead, slot, now: belowWhite(lead, color) };
  });
}

/**
 * Greys, and lighter and darker shades of the theme's colours. A theme with a single colour, also if it is sent for several
 * slots, leaves the others as they are.
 */
function shades(lead: string, colors: ThemeColors): Change[] {
  const offered = (["dk2", ...ACCENTS] as const).flatMap((slot) => {
    const color = colors[slot];
    return color && (slot === "accent1" || color !== colors.accent1) ? { slot, color } : [];
  });
  if (offered.length < 2) return [];
  return [...offered, { slot: "dk1", color: GREY } as const].flatMap(({ slot, color }) => {
    const darkest = hasHueIn(hslOf(color), YELLOW) ? levelOf(color) : DARK;
    return SPREAD.flatMap((difference) => {
      const level = Math.min(highestFor(lead), levelOf(lead) + difference);
      return level < darkest ? [] : { old: lead, slot, now: withLevel(color, level) };
    });
  });
}

/** A shade of a colour that is at most as light as a level, and can be told apart from the colour if that isn't black. */
function darkerStep(color: string, level: number): string {
  const shade = withLevel(color, Math.min(level, levelOf(color)));
  return colorDistance(shade, color) < CONFUSED ? withLevel(color, Math.min(DARK, levelOf(color))) : shade;
}

/** A new colour, darkened if white words may be on the old one and couldn't be read on the new one. */
function asDarkAs(was: string, now: string): string {
  const highest = highestFor(was);
  return levelOf(now) <= highest || hasHueIn(hslOf(now), YELLOW) ? now : withLevel(now, highest);
}

/** A new colour, darkened if white words would be lost on it. Many themes have accents that are only a little too bright. */
function belowWhite(was: string, now: string): string {
  return (luminance(now) ?? 0) > BELOW_WHITE.usual ? asDarkAs(was, now) : now;
}

function highestFor(was: string): number {
  return (luminance(was) ?? 0) > BELOW_WHITE.usual ? levelOf(was) : levelOfLight(BELOW_WHITE.readable);
}

export function withLevel(color: string, level: number): string {
  const [hue, saturation] = hslOf(color);
  return shadeWith("accent1", hue, level, () => saturation).color;
}

/** The shade of a colour with this level that is as colourful. */
export function atLevel(color: string, level: number): string {
  return shadeWith("accent1", hslOf(color)[0], level, (lightness) => saturationFor(chromaOf(color), lightness)).color;
}

function saturationFor(chroma: number, lightness: number): number {
  return Math.min(1, chroma / CHANNEL / (1 - Math.abs(2 * lightness - 1) || 1));
}

function isTinted(color: string): boolean {
  return chromaOf(color) >= (hslOf(color)[2] > TINTED.pale ? TINTED.paleChroma : TINTED.chroma);
}

function areKin(one: string, other: string): boolean {
  const gap = hueGap(one, other);
  return gap <= KIN.all || (gap <= KIN.muted && colorDistance(one, other) < ALIKE);
}

function isCardOn(page: string, color: string): boolean {
  return isTinted(page) && areKin(page, color) && Math.abs(levelOf(page) - levelOf(color)) < CARD;
}

function hueGap(one: string, other: string): number {
  return hueDist(360 * hslOf(one)[0], 360 * hslOf(other)[0]);
}

function shadeOf(slot: SchemeColorName, color: string): Shade {
  const [, saturation, lightness] = hslOf(color);
  return { slot, saturation, lightness, color };
}

/**
 * The shade of a new colour that corresponds to a shade of the old one. The less a colour resembles the old one, the
 * more it keeps its own lightness, and pale colours also their strength: pale cards stay pale, and dark bars stay dark.
 */
function shadeLike(color: string, { old, slot, now }: Change): Shade {
  const [at, from, to] = [levelOf(color), levelOf(old), levelOf(now)];
  const [darkest, palest] = [Math.min(DARK, from / 2, to), Math.max(PALE, (1 + from) / 2, to)];
  const likeness = clamp(at < from ? (at - darkest) / (from - darkest) : (palest - at) / (palest - from), 0, 1);
  const chroma = isTinted(now)
    ? chromaOf(color) * (chromaOf(now) / chromaOf(old)) ** (at < from ? 1 : likeness)
    : chromaOf(now) * likeness;
  return shadeWith(slot, hslOf(now)[0], at + likeness * (to - from), (lightness) => saturationFor(chroma, lightness));
}

/** A colour's luminance on a scale on which equal steps are equal contrasts, from 0 for black to 1 for white. */
export function levelOf(color: string): number {
  return levelOfLight(luminance(color) ?? 0);
}

function levelOfLight(light: number): number {
  return Math.log(light / DIMMEST + 1) / Math.log(1 / DIMMEST + 1);
}

/** The shade of a hue with this level. Its saturation depends on its lightness. */
function shadeWith(
  slot: SchemeColorName,
  hue: number,
  level: number,
  saturationAt: (lightness: number) => number,
): Shade {
  const shade = (lightness: number) => rgbToHex(...hslToRgb(hue, saturationAt(lightness), lightness));
  let [low, high] = [0, 1];
  for (let step = 0; step < STEPS; step++) {
    const middle = (low + high) / 2;
    if (levelOf(shade(middle)) < level) low = middle;
    else high = middle;
  }
  return { slot, saturation: saturationAt(high), lightness: high, color: shade(high) };
}
