/** Keeps the letters that a page draws, each at its place, and finds those that an area covers. */
import { getOrCreate, isPlainRecord } from "../../../shared/index.ts";
import { type Box, holdsPoint, type Matrix, placed, START, within } from "./geometry.ts";

type Point = readonly [x: number, y: number];

/** Positions are those of the PDF, where y grows upwards. */
export interface Letter {
  readonly text: string;
  readonly start: Point;
  readonly end: Point;
  readonly size: number;
  isCovered: boolean;
  /** Whether it is white on white paper, where nobody sees that something is missing. */
  readonly isBlank: boolean;
  /** Whether a space was written behind it, also where that ends the line. */
  isBeforeSpace: boolean;
  /** Where the spaces end that were written right behind it, no-break spaces included. */
  spaceEnd?: Point;
}

/** How letters are written: sizes in the PDF's own units, and the mode that makes them visible or not. */
export interface Script {
  readonly mode: number;
  readonly size: number;
  readonly letterGap: number;
  readonly wordGap: number;
  readonly stretch: number;
  readonly rise: number;
  /** The colour as #rrggbb. Empty for patterns. */
  readonly ink: string;
}

/** The mode of letters that have no outline. */
const FILLED = 0;
/** The mode of letters that are only there to be found and copied. */
export const INVISIBLE = 3;
/** The middle of a letter above its baseline, and how far it reaches to all sides, in em. Strikes cover less. */
const MIDDLE = 0.3;
const CORE = 0.15;
/** In em. Kerning moves a space a little away from the letter before it. */
const TOUCHING = 0.2;
/** In em. Larger areas are backgrounds, on which programs also put shapes that aren't followed here. */
const HIGHEST_MARK = 2;
/** Nobody wonders what a white mark hides, so white words on one aren't named as covered. */
const PAPER = "#ffffff";
/** In points. */
const THICKEST_LINE = 3;
/** In points. Letters are kept in bands of this height, so that an area is compared only with those near it. */
const BAND = 20;

/** The width in em. */
export function widthOf({ start, end, size }: Letter): number {
  return Math.hypot(end[0] - start[0], end[1] - start[1]) / size;
}

/** The middle of the baseline, which is within any area that the letter stands on. */
export function middleOf({ start, end }: Letter): Point {
  return [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2];
}

/** The letters on a page that a text was read from. */
export interface Origin {
  /** One for each character of the text, or none for a space: that can be a mere gap. */
  readonly letters: readonly (Letter | undefined)[];
  readonly end: number;
}

/** Undefined if the letters from `start` on aren't those of the text. */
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
  readonly #bands = new Map<number, { readonly letter: Letter; readonly middle: Point }[]>();
  /** All areas in the order of painting, and for each colour the places of its areas in this list. */
  readonly #painted: { readonly area: Box; readonly colour: string }[] = [];
  readonly #byColour = new Map<string, number[]>();
  readonly #grounds: Box[] = [];
  readonly #largestCover: number;
  #matrix = START;
  #line: Point = [0, 0];
  #x = 0;

  constructor(largestCover: number) {
    this.#largestCover = largestCover;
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
    const { mode, size, letterGap, wordGap, stretch, rise, ink } = script;
    const place = within(matrix, this.#matrix);
    const baseline = this.#line[1] + rise;
    for (const glyph of glyphs) {
      if (typeof glyph === "number") this.#x -= (glyph * size * stretch) / 1000;
      if (!isPlainRecord(glyph)) continue;
      const width = (Number(glyph.width) * size) / 1000;
      const [start, end] = [placed(place, this.#x, baseline), placed(place, this.#x + width * stretch, baseline)];
      const middle = placed(place, this.#x + (width * stretch) / 2, baseline + MIDDLE * size);
      for (const text of String(glyph.unicode).normalize("NFKC").replace(/\s/g, "")) {
        const height = Math.abs(size) * Math.hypot(place[2], place[3]);
        const isBlank = mode === FILLED && ink === PAPER && this.#isPaper(middle);
        const letter = {
          text,
          start,
          end,
          size: height,
          isBlank,
          isCovered: isBlank || (mode < INVISIBLE && this.#blendsIn(middle, height, ink)),
          isBeforeSpace: false,
        };
        this.all.push(letter);
        // Text that a program recognised on a scan is invisible anyway, and stands for what people see above it.
        if (mode < INVISIBLE) getOrCreate(this.#bands, bandOf(middle[1]), () => []).push({ letter, middle });
      }
      this.#x += (width + letterGap + (glyph.isSpace === true ? wordGap : 0)) * stretch;
      const written = String(glyph.unicode);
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

  /** Expects all areas, also those that cover nothing. */
  paint(area: Box, colour: string): void {
    const at = this.#painted.push({ area, colour }) - 1;
    const isLine = Math.min(area.right - area.left, area.bottom - area.top) < THICKEST_LINE;
    if (!isLine) getOrCreate(this.#byColour, colour, () => []).push(at);
  }

  /**
   * Whether a letter has the colour of the mark on which it stands, as words have that were blackened with a marker.
   */
  #blendsIn(middle: Point, size: number, ink: string): boolean {
    const isUnder = (area: Box) => holdsPoint(area, middle);
    if (ink === PAPER) return false;
    const last = this.#byColour.get(ink)?.findLast((at) => {
      const area = this.#painted[at]?.area;
      return area && area.bottom - area.top < HIGHEST_MARK * size && isUnder(area);
    });
    return last !== undefined && !this.#painted.slice(last + 1).some(({ area }) => isUnder(area));
  }

  #isPaper(middle: Point): boolean {
    const isUnder = (area: Box) => holdsPoint(area, middle);
    const last = this.#painted.findLast(({ area }) => isUnder(area));
    return (last?.colour ?? PAPER) === PAPER && !this.#grounds.some(isUnder);
  }

  /** Expects what is no area of one colour, but lets white letters show: pictures, shadings and thick lines. */
  drawUnder(ground: Box): void {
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
