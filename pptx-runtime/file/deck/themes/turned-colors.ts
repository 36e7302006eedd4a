/**
 * Finds the colours of a dark deck on light pages, and the other way round. Greys keep their contrast with the page, so
 * that faint words stay faint, and cards stand out as much as before. Strong colours stay.
 */
import { chromaOf, colorDistance, hslOf, luminance, mixColors } from "../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../shared/index.ts";
import { levelOf, withLevel } from "./palette.ts";

/** The colours of plain pages and of plain text. */
export interface PageColors {
  readonly page: string;
  readonly text: string;
}

export interface TurnedColors {
  /** Whether a background changes between light and dark. */
  turns(ground: string): boolean;
  /** The new colour of text, of a line, or of a shape without content. */
  ofMark(color: string): string;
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
/** The differences in level between pages and their cards: the minimum, and the maximum for those that turn with them. */
const CARD = { least: 0.06, most: 0.25 };
/** The minimum difference in level between a dark page and a strong colour on it. */
const VISIBLE = 0.25;
/** The distance below which two colours look the same. */
const SAME = 6;
const STEPS = 12;

export function turnedColors(was: PageColors, now: PageColors, accents: readonly string[]): TurnedColors {
  const [from, to] = [levelOf(was.page), levelOf(was.text)];
  const isStrong = (color: string) => {
    const [, , lightness] = hslOf(color);
    if (isDim(was.page) ? lightness < TINTS.dark : lightness > TINTS.pale) return false;
    const muted = accents.includes(color) ? STRONG.accent : STRONG.muted;
    return chromaOf(color) >= (Math.abs(levelOf(color) - from) >= STRONG.difference ? muted : STRONG.chroma);
  };
  const turned = (color: string) => {
    if (isSame(color, was.page)) return now.page;
    return between(now, clamp(Math.abs(levelOf(color) - from) / (Math.abs(to - from) || 1), CARD.least, 1));
  };
  return {
    turns: (ground) => !isStrong(ground) && Math.abs(levelOf(ground) - from) < CARD.most,
    ofMark: (color) => (isStrong(color) ? visibleOn(now.page, color) : turned(color)),
    ofCard(color) {
      if (isStrong(color)) return visibleOn(now.page, color);
      return Math.abs(levelOf(color) - levelOf(now.page)) < CARD.least ? between(now, CARD.least) : color;
    },
  };
}

/** The mixture of the page's and the text's colour whose level is at this share of the way between them. */
function between({ page, text }: PageColors, share: number): string {
  const [start, end] = [levelOf(page), levelOf(text)];
  let [low, high] = [0, 1];
  for (let step = 0; step < STEPS; step++) {
    const middle = (low + high) / 2;
    if (Math.abs(levelOf(mixColors(text, middle, page)) - start) < share * Math.abs(end - start)) low = middle;
    else high = middle;
  }
  return mixColors(text, high, page);
}

/** A lighter shade of a colour that is too dark for a dark page. */
export function visibleOn(page: string, color: string): string {
  const least = levelOf(page) + VISIBLE;
  return isDim(page) && levelOf(color) < least ? withLevel(color, least) : color;
}

export function isSame(one: string, other: string): boolean {
  return colorDistance(one, other) <= SAME;
}

export function isDim(color: string): boolean {
  return (luminance(color) ?? 1) < DIM;
}
