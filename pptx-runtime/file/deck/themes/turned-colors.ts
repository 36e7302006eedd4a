/**
 * Finds the colours of a dark deck on light pages, and the other way round. Greys and tints keep their hue and their
 * contrast with the page, so that faint words stay faint, and cards stand out as much as before. Strong colours stay.
 */
import { chromaOf, colorDistance, contrastRatio, hslOf, luminance } from "../../../../ooxml/drawing/portable.ts";
import { clamp, getOrCreate } from "../../../../shared/index.ts";
import { atLevel, levelOf, withLevel } from "./palette.ts";

/** The colours of plain pages and of plain text. */
export interface PageColors {
  readonly page: string;
  readonly text: string;
}

export interface TurnedColors {
  /** Whether a background changes between light and dark. */
  turns(ground: string): boolean;
  /** Whether a page with this background does. Covers in a colour of their own stay, such as navy ones. */
  turnsPage(ground: string): boolean;
  /** Whether a colour is so strong that it fits dark pages as well as light ones. */
  isStrong(color: string): boolean;
  /** Whether a colour is pale enough for cards on the new pages. Dark pages have those that their theme has. */
  suitsCards(color: string): boolean;
  /** The colour with the same contrast on the new pages, however strong it is. */
  turned(color: string): string;
  /** The new colour of a line, or of a shape without content. */
  ofMark(color: string): string;
  /** The new colour of text. */
  ofText(color: string): string;
  /** A shade of a strong colour in which text can be read on the new pages. */
  readable(color: string): string;
  /** The new colour of a bar, a line or a slice in a chart. */
  ofSeries(color: string): string;
  /** The new colour of a shape whose background stays light or dark, so that its content can stay as well. */
  ofCard(color: string): string;
}

/** The luminance below which white words are easier to read than black ones. */
const DIM = 0.18;
/**
 * The minimum chroma of a strong colour. For colours that differ from the page by the level `difference`, it is `muted`,
 * and for the theme's accents among them, `accent`.
 */
const STRONG = { chroma: 60, muted: 45, accent: 30, difference: 0.2 };
/** The HSL lightness of colours that are only tints of a dark or a light page, however strong they are. */
const TINTS = { dark: 0.25, pale: 0.83 };
/**
 * The differences in level between pages and their cards: the minimum on dark and on light pages, the usual maximum on
 * light ones, and the maximum for cards that turn with their pages.
 */
const CARD = { least: 0.05, pale: 0.02, usual: 0.15, most: 0.25 };
/** The minimum difference in level between a page and the series of a chart, and between a dark page and strong colours. */
const VISIBLE = 0.25;
/** The minimum difference in level between a dark page and its text, with which that can also be read on cards. */
const READABLE = 0.6;
/** The contrast with which text is easy to read, and the share of its earlier contrast that is about as good. */
const EASY = { contrast: 4.7, share: 0.95 };
/** The contrast of white on black. */
const HIGHEST_CONTRAST = 21;
/** The distance below which two colours look the same. */
const SAME = 6;
/** The distance below which two colours of a chart can't be told apart, and by how much one of them changes its level. */
const APART = { distance: 40, step: 0.1 };
/** The distance above which two dark pages have different colours. */
const OTHER = 40;

export function turnedColors(was: PageColors, now: PageColors, accents: readonly string[]): TurnedColors {
  const [from, to] = [levelOf(was.page), levelOf(was.text)];
  const isStrong = (color: string) => {
    const [, , lightness] = hslOf(color);
    const isAccent = accents.includes(color);
    const standsOut = Math.abs(levelOf(color) - from) >= STRONG.difference;
    const isTint = isDim(was.page) ? lightness < TINTS.dark : lightness > TINTS.pale;
    if (isTint && !(isAccent && standsOut)) return false;
    return chromaOf(color) >= (standsOut ? (isAccent ? STRONG.accent : STRONG.muted) : STRONG.chroma);
  };
  const [start, end] = [levelOf(now.page), levelOf(now.text)];
  /** Dark pages need more difference, which light ones give back. */
  const contrastFor = (share: number) =>
    isDim(now.page) ? CARD.least + (1 - CARD.least) * share : (share - CARD.least) / (1 - CARD.least);
  const turned = (color: string) => {
    if (isSame(color, was.page)) return now.page;
    if (isSame(color, was.text)) return now.text;
    const share = (levelOf(color) - from) / (to - from || 1);
    const difference = clamp(contrastFor(Math.abs(share)), CARD.pale, 1) * (end - start);
    const beyond = start - difference;
    return atLevel(color, share < 0 && beyond >= 0 && beyond <= 1 ? beyond : start + difference);
  };
  const turns = (ground: string) =>
    isSame(ground, was.page) || (!isStrong(ground) && Math.abs(levelOf(ground) - from) < CARD.most);
  const isCover = (ground: string) =>
    isDim(was.page) && chromaOf(ground) >= STRONG.muted && colorDistance(ground, was.page) > OTHER;
  const readable = (color: string) => visibleOn(now.page, color, READABLE);
  return {
    isStrong,
    turned,
    turns,
    turnsPage: (ground) => turns(ground) && !isCover(ground),
    suitsCards: (color) => isDim(now.page) || Math.abs(levelOf(color) - start) < CARD.usual,
    ofMark: (color) => (isStrong(color) ? visibleOn(now.page, color) : turned(color)),
    ofText: (color) => (isStrong(color) ? readable(color) : turned(color)),
    readable,
    ofSeries(color) {
      if (isStrong(color)) return visibleOn(now.page, color);
      const shade = turned(color);
      const isFaint = Math.abs(levelOf(shade) - start) < VISIBLE;
      return isFaint ? atLevel(color, start + VISIBLE * Math.sign(end - start)) : shade;
    },
    ofCard(color) {
      if (isStrong(color)) return visibleOn(now.page, color);
      const isHidden = Math.abs(levelOf(color) - start) < CARD.least;
      return isHidden ? atLevel(color, start + CARD.least * Math.sign(end - start)) : color;
    },
  };
}

/** Chooses new colours for a chart, so that series which could be told apart before still can be. */
export function keptApart(recolor: (color: string) => string): (color: string) => string {
  const chosen = new Map<string, string>();
  return (color) =>
    getOrCreate(chosen, color, () => {
      const others = [...chosen].flatMap(([old, now]) => (colorDistance(old, color) >= APART.distance ? now : []));
      const shade = recolor(color);
      const step = levelOf(shade) < 0.5 ? APART.step : -APART.step;
      const shades = Array.from({ length: 5 }, (_, steps) =>
        steps ? withLevel(shade, levelOf(shade) + steps * step) : shade,
      );
      return shades.find((each) => others.every((other) => colorDistance(other, each) >= APART.distance)) ?? shade;
    });
}

/** A lighter shade of a colour that is too dark for a dark page. */
export function visibleOn(page: string, color: string, difference = VISIBLE): string {
  const least = levelOf(page) + difference;
  return isDim(page) && levelOf(color) < least ? withLevel(color, least) : color;
}

/**
 * The shade of a colour that has about as much contrast with a background as another pair of colours, or as much as is
 * needed for reading.
 */
export function withContrast(color: string, ground: string, contrast: number): string {
  const least = Math.min(EASY.contrast, EASY.share * contrast);
  if (contrastRatio(color, ground) >= least) return color;
  const [start, difference] = [levelOf(ground), Math.log(least) / Math.log(HIGHEST_CONTRAST)];
  const isLighter = start + difference <= 1 && (isDim(ground) || start < difference);
  return atLevel(color, isLighter ? start + difference : start - difference);
}

export function isSame(one: string, other: string): boolean {
  return colorDistance(one, other) <= SAME;
}

export function isDim(color: string): boolean {
  return (luminance(color) ?? 1) < DIM;
}
