/** Stores the letters that a page draws, with their positions, and finds those that are covered. */
import { getOrCreate, isPlainRecord } from "../../../shared/index.ts";
import { type Box, holdsPoint, type Matrix, placed, START, within } from "./geometry.ts";

type Point = readonly [x: number, y: number];

/** A glyph as the PDF reader describes it. */
export interface Glyph {
  readonly unicode: string;
  readonly originalCharCode: number;
  readonly fontChar: string;
}

/** What a symbol font shows instead of the text that the PDF has for it. */
export interface Sign {
  readonly font: string;
  readonly written: string;
  readonly shown: string;
}

export type SignReader = (font: string, glyph: Glyph) => Sign | undefined;

/** Positions are those of the PDF, where y grows upwards. */
export interface Letter {
  readonly text: string;
  readonly sign?: Sign;
  readonly start: Point;
  readonly end: Point;
  readonly size: number;
  /** The colour as #rrggbb. Empty for patterns. */
  readonly ink: string;
  isCovered: boolean;
  /** Whether the letter is white on white paper, where nobody notices that a text is missing. */
  readonly isBlank: boolean;
  /** The part of the page to which the letter belongs, as the structure of a tagged PDF numbers these. */
  readonly part: number | undefined;
  /** Whether a space was written after the letter, even at the end of a line. */
  isBeforeSpace: boolean;
  /** The end of the spaces that were written directly after the letter, including no-break spaces. */
  spaceEnd?: Point;
}

/**
 * The settings for drawing letters. Sizes are in the PDF's own units, and the mode determines whether letters are
 * visible.
 */
export interface Script {
  readonly font: string;
  readonly mode: number;
  readonly size: number;
  readonly letterGap: number;
  readonly wordGap: number;
  readonly stretch: number;
  readonly rise: number;
  /** The colour as #rrggbb. Empty for patterns. */
  readonly ink: string;
}

/** The mode of letters that are filled and have no outline. */
const FILLED = 0;
/** The mode of invisible letters, which can only be searched and copied. */
export const INVISIBLE = 3;
/**
 * In em: the height of a letter's middle above its baseline, and how far an area must extend from there on all sides to
 * cover the letter. Strikethrough lines are thinner than that.
 */
const MIDDLE = 0.3;
const CORE = 0.15;
/** In em: the maximum distance between a letter and the space after it, which kerning may have moved. */
const TOUCHING = 0.2;
/**
 * In em: the maximum height of a marked area. Larger ones are backgrounds. Between them and the text, there may be
 * shapes that aren't stored here.
 */
const MAX_MARK_HEIGHT = 2;
/**
 * The colour of paper. White words on a white mark aren't reported as covered, since nobody wonders what is behind such
 * a mark.
 */
const PAPER = "#ffffff";
/** In points: the maximum thickness of a line. */
const MAX_LINE_THICKNESS = 3;
/**
 * In points: the height of the bands into which letters are divided, so that an area is only compared with the letters
 * near it.
 */
const BAND = 20;

/** The width of a letter in em. */
export function widthOf({ start, end, size }: Letter): number {
  return Math.hypot(end[0] - start[0], end[1] - start[1]) / size;
}

/** The middle of a letter's baseline, which is within any area on which the letter stands. */
export function middleOf({ start, end }: Letter): Point {
  return [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2];
}

/** The letters on a page that belong to a text. `end` is the index after the last one. */
export interface Origin {
  /** The letter for each character of the text. Undefined for a space, since it may only be a gap. */
  readonly letters: readonly (Letter | undefined)[];
  readonly end: number;
}

/** Finds the letters of a text, beginning at the index `start`. Undefined if the letters there are different. */
export function originAt(letters: readonly Letter[], start: number, text: string): Origin | undefined {
  let end = start;
  const found: (Letter | undefined)[] = [];
  for (const character of text) {
    const parts = [...character.normalize("NFKC")].filter((part) => part.trim());
    if (!parts.every((part, at) => letters[end + at]?.text === part)) return undefined;
    found.push(parts.length > 0 ? letters[end] : undefined);
    end += parts.length;
  }
  return { letters: found, end };
}

/** The letters that a page has drawn so far. */
export class Letters {
  readonly all: Letter[] = [];
  /** The part of the page to which the next letters belong. */
  part: number | undefined;
  readonly #bands = new Map<number, { readonly letter: Letter; readonly middle: Point }[]>();
  /** All areas in the order of painting, and the indexes of those with each colour. */
  readonly #painted: { readonly area: Box; readonly colour: string }[] = [];
  readonly #byColour = new Map<string, number[]>();
  readonly #grounds: Box[] = [];
  readonly #largestCover: number;
  readonly #signOf: SignReader;
  #matrix = START;
  #line: Point = [0, 0];
  #x = 0;

  constructor(largestCover: number, signOf: SignReader) {
    this.#largestCover = largestCover;
    this.#signOf = signOf;
  }

  moveTo(matrix: Matrix): void {
    this.#matrix = matrix;
    this.#line = [0, 0];
    this.#x = 0;
  }

  moveBy(x: number, y: number): void {
    this.#line = [this.#line[0] + x, this.#line[1] + y];
    this.#x = this.#line[0];
  }

  write(glyphs: readonly unknown[], matrix: Matrix, script: Script): void {
    const { font, mode, size, letterGap, wordGap, stretch, rise, ink } = script;
    const place = within(matrix, this.#matrix);
    const baseline = this.#line[1] + rise;
    for (const glyph of glyphs) {
      if (typeof glyph === "number") this.#x -= (glyph * size * stretch) / 1000;
      if (!isPlainRecord(glyph)) continue;
      const width = (Number(glyph.width) * size) / 1000;
      const [start, end] = [placed(place, this.#x, baseline), placed(place, this.#x + width * stretch, baseline)];
      const middle = placed(place, this.#x + (width * stretch) / 2, baseline + MIDDLE * size);
      const written = String(glyph.unicode);
      const sign = this.#signOf(font, glyph as unknown as Glyph);
      for (const text of (sign?.shown ?? written).normalize("NFKC").replace(/\s/g, "")) {
        const height = Math.abs(size) * Math.hypot(place[2], place[3]);
        const isBlank = mode === FILLED && ink === PAPER && this.#isPaper(middle);
        const letter = {
          text,
          ...(sign && { sign }),
          start,
          end,
          size: height,
          ink,
          isBlank,
          isCovered: isBlank || (mode < INVISIBLE && this.#blendsIn(middle, height, ink)),
          part: this.part,
          isBeforeSpace: false,
        };
        this.all.push(letter);
        // Text that was recognised on a scan is always invisible. People see the picture of it on top, so it doesn't
        // count as covered.
        if (mode < INVISIBLE) getOrCreate(this.#bands, bandOf(middle[1]), () => []).push({ letter, middle });
      }
      this.#x += (width + letterGap + (glyph.isSpace === true ? wordGap : 0)) * stretch;
      if (written && !written.trim()) this.#noteSpace(written, start, placed(place, this.#x, baseline));
    }
  }

  #noteSpace(space: string, [x, y]: Point, end: Point): void {
    const last = this.all.at(-1);
    const [lastX, lastY] = last?.spaceEnd ?? last?.end ?? [];
    if (!last || Math.hypot((lastX ?? 0) - x, (lastY ?? 0) - y) >= TOUCHING * last.size) return;
    last.spaceEnd = end;
    last.isBeforeSpace ||= space === " ";
  }

  /** Stores a painted area. This is necessary for all areas, even if they don't cover anything. */
  paint(area: Box, colour: string): void {
    const at = this.#painted.push({ area, colour }) - 1;
    const isLine = Math.min(area.right - area.left, area.bottom - area.top) < MAX_LINE_THICKNESS;
    if (!isLine) getOrCreate(this.#byColour, colour, () => []).push(at);
  }

  /** Whether a letter has the same colour as the mark behind it, like words that were blackened with a marker. */
  #blendsIn(middle: Point, size: number, ink: string): boolean {
    const isUnder = (area: Box) => holdsPoint(area, middle);
    if (ink === PAPER) return false;
    const last = this.#byColour.get(ink)?.findLast((at) => {
      const area = this.#painted[at]?.area;
      return area && area.bottom - area.top < MAX_MARK_HEIGHT * size && isUnder(area);
    });
    return last !== undefined && !this.#painted.slice(last + 1).some(({ area }) => isUnder(area));
  }

  #isPaper(middle: Point): boolean {
    const isUnder = (area: Box) => holdsPoint(area, middle);
    const last = this.#painted.findLast(({ area }) => isUnder(area));
    return (last?.colour ?? PAPER) === PAPER && !this.#grounds.some(isUnder);
  }

  /**
   * Stores a background on which white letters are visible, although it isn't an area of a single colour: a picture, a
   * shading or a thick line.
   */
  addBackground(ground: Box): void {
    this.#grounds.push(ground);
  }

  cover({ left, top, right, bottom }: Box): void {
    if ((right - left) * (bottom - top) > this.#largestCover) return;
    const isWithin = (at: number, from: number, to: number, size: number) =>
      from < at - CORE * size && at + CORE * size < to;
    for (let band = bandOf(top); band <= bandOf(bottom); band++)
      for (const { letter, middle } of this.#bands.get(band) ?? [])
        if (isWithin(middle[0], left, right, letter.size) && isWithin(middle[1], top, bottom, letter.size))
          letter.isCovered = true;
  }
}

function bandOf(y: number): number {
  return Math.floor(y / BAND);
}
