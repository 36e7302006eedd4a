/** Follows a page's drawing letter by letter, and the coloured areas. Finds the letters that an area covers. */
import { OPS, type PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { getOrCreate, isPlainRecord } from "../../../shared/index.ts";
import { pointsOf } from "./drawing.ts";
import { type Box, boxOf, type Matrix, matrixOf, placed, within } from "./geometry.ts";

type Point = readonly [x: number, y: number];

/** Positions are those of the PDF, where y grows upwards. */
export interface Letter {
  readonly text: string;
  readonly start: Point;
  readonly end: Point;
  readonly size: number;
  isCovered: boolean;
}

interface State {
  readonly matrix: Matrix;
  /** Outside of this box nothing is drawn. */
  readonly clip: Box;
  readonly isInSheerGroup: boolean;
  /** Settings in the PDF's own names: how much shines through what is drawn, and in which way. */
  readonly look: Readonly<Record<string, unknown>>;
  readonly isPattern: boolean;
  readonly mode: number;
  readonly size: number;
  readonly letterGap: number;
  readonly wordGap: number;
  readonly stretch: number;
  readonly rise: number;
  readonly leading: number;
}

const START: Matrix = [1, 0, 0, 1, 0, 0];
const EVERYWHERE: Box = { left: -1e6, top: -1e6, right: 1e6, bottom: 1e6 };
const NOWHERE: Box = { left: 0, top: 0, right: 0, bottom: 0 };
const INVISIBLE = 3;
/** The middle of a letter above its baseline, and how far it reaches to all sides, in em. Strikes cover less. */
const MIDDLE = 0.3;
const CORE = 0.15;
/** The share of a page from which on an area is a background. Scanning programs put one over the text that they found. */
const BACKGROUND_SHARE = 0.5;
/** In points. Letters are kept in bands of this height, so that an area is compared only with those near it. */
const BAND = 20;

const FILLS = new Set<number>([
  OPS.fill,
  OPS.eoFill,
  OPS.fillStroke,
  OPS.eoFillStroke,
  OPS.closeFillStroke,
  OPS.closeEOFillStroke,
]);

const FIRST_STATE: State = {
  ...{ matrix: START, clip: EVERYWHERE, isInSheerGroup: false, look: {}, isPattern: false, mode: 0 },
  ...{ size: 1, letterGap: 0, wordGap: 0, stretch: 1, rise: 0, leading: 0 },
};

/** What an operator changes in the state. */
const SETTERS: Readonly<Record<number, (...args: readonly unknown[]) => Partial<State>>> = {
  [OPS.setFillRGBColor]: () => ({ isPattern: false }),
  [OPS.setFillColorN]: () => ({ isPattern: true }),
  [OPS.setFillTransparent]: () => ({ isPattern: true }),
  [OPS.setTextRenderingMode]: (mode) => ({ mode: Number(mode) }),
  [OPS.setFont]: (_font, size) => ({ size: Number(size) }),
  [OPS.setCharSpacing]: (gap) => ({ letterGap: Number(gap) }),
  [OPS.setWordSpacing]: (gap) => ({ wordGap: Number(gap) }),
  [OPS.setHScale]: (percent) => ({ stretch: Number(percent) / 100 }),
  [OPS.setTextRise]: (rise) => ({ rise: Number(rise) }),
  [OPS.setLeading]: (leading) => ({ leading: Number(leading) }),
  [OPS.setLeadingMoveText]: (_x, y) => ({ leading: -Number(y) }),
};

/** `areas` are filled rectangles, such as the coloured cells of a table. */
export async function lettersOf(page: PDFPageProxy): Promise<{ letters: Letter[]; areas: Box[] }> {
  const { fnArray, argsArray } = await page.getOperatorList();
  const annotations: { readonly id: string; readonly subtype: string }[] = await page.getAnnotations();
  // Viewers let the text shine through these, also where the file doesn't say so.
  const highlights = new Set<unknown>(annotations.filter(({ subtype }) => subtype === "Highlight").map(({ id }) => id));
  const { width, height } = page.getViewport({ scale: 1 });
  const letters = new Letters(BACKGROUND_SHARE * width * height);
  const areas: Box[] = [];
  const outer: State[] = [];
  let state = FIRST_STATE;
  let isClipping = false;
  for (const [at, operator] of fnArray.entries()) {
    const args: readonly unknown[] = Array.from(argsArray[at] ?? []);
    const change = SETTERS[operator];
    if (change) state = { ...state, ...change(...args) };
    switch (operator) {
      case OPS.save:
        outer.push(state);
        break;
      case OPS.beginGroup:
        outer.push(state);
        state = { ...state, isInSheerGroup: isSheer(state), look: {} };
        break;
      case OPS.paintFormXObjectBegin:
        outer.push(state);
        if (args[0]) state = { ...state, matrix: within(state.matrix, matrixOf(args[0] as ArrayLike<unknown>)) };
        state = { ...state, clip: common(state.clip, boxIn(state.matrix, args[1])) };
        break;
      case OPS.beginAnnotation: {
        outer.push(state);
        const [place, inner] = [args[2], args[3]].map((numbers) => matrixOf(numbers as ArrayLike<unknown>));
        const matrix = within(place ?? START, inner ?? START);
        state = { ...FIRST_STATE, matrix, clip: boxIn(START, args[1]), isInSheerGroup: highlights.has(args[0]) };
        break;
      }
      case OPS.restore:
      case OPS.endAnnotation:
      case OPS.endGroup:
      case OPS.paintFormXObjectEnd:
        state = outer.pop() ?? state;
        break;
      case OPS.transform:
        state = { ...state, matrix: within(state.matrix, matrixOf(args)) };
        break;
      case OPS.setGState:
        state = { ...state, look: { ...state.look, ...Object.fromEntries(args[0] as [string, unknown][]) } };
        break;
      case OPS.clip:
      case OPS.eoClip:
        isClipping = true;
        break;
      case OPS.constructPath: {
        const [painting, [path]] = args as [number, [ArrayLike<number> | null]];
        const area = common(state.clip, (path && rectangleOf(path, state.matrix)) ?? NOWHERE);
        if (FILLS.has(painting) && area.left < area.right && area.top < area.bottom) {
          areas.push(area);
          if (!isSheer(state)) letters.cover(area);
        }
        if (isClipping) state = { ...state, clip: area };
        isClipping = false;
        break;
      }
      case OPS.beginText:
        letters.moveTo(START);
        break;
      case OPS.setTextMatrix:
        letters.moveTo(matrixOf(args[0] as ArrayLike<unknown>));
        break;
      case OPS.moveText:
      case OPS.setLeadingMoveText:
        letters.moveBy(Number(args[0]), Number(args[1]));
        break;
      case OPS.nextLine:
        letters.moveBy(0, -state.leading);
        break;
      case OPS.showText:
        letters.write(args[0] as readonly unknown[], state);
        // These letters are the shape of what is drawn next.
        if (state.mode > INVISIBLE) state = { ...state, clip: NOWHERE };
    }
  }
  return { letters: letters.all, areas };
}

/** In em. */
export function widthOf({ start, end, size }: Letter): number {
  return Math.hypot(end[0] - start[0], end[1] - start[1]) / size;
}

function isSheer({ isInSheerGroup, isPattern, look }: State): boolean {
  const { ca = 1, BM = "source-over", SMask = false } = look;
  return isInSheerGroup || isPattern || ca !== 1 || BM !== "source-over" || SMask !== false;
}

function rectangleOf(path: ArrayLike<number>, matrix: Matrix): Box | undefined {
  const points = pointsOf(path, matrix);
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const box = { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
  const isCorner = ([x, y]: Point) =>
    Math.min(x - box.left, box.right - x) < 0.1 && Math.min(y - box.top, box.bottom - y) < 0.1;
  return (points.length === 4 || points.length === 5) && points.every(isCorner) ? box : undefined;
}

/** `corners` are two opposite ones. */
function boxIn(matrix: Matrix, corners: unknown): Box {
  const [x1, y1, x2, y2] = Array.from((corners ?? []) as ArrayLike<unknown>, Number);
  return x1 === undefined ? EVERYWHERE : boxOf(matrix, x1, y1 ?? 0, x2 ?? 0, y2 ?? 0);
}

function common(one: Box, other: Box): Box {
  return {
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  };
}

/** The letters that a page has drawn so far. */
class Letters {
  readonly all: Letter[] = [];
  readonly #bands = new Map<number, { readonly letter: Letter; readonly middle: Point }[]>();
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

  write(glyphs: readonly unknown[], { matrix, mode, size, letterGap, wordGap, stretch, rise }: State): void {
    const place = within(matrix, this.#matrix);
    const baseline = this.#line[1] + rise;
    for (const glyph of glyphs) {
      if (typeof glyph === "number") this.#x -= (glyph * size * stretch) / 1000;
      if (!isPlainRecord(glyph)) continue;
      const width = (Number(glyph.width) * size) / 1000;
      const [start, end] = [placed(place, this.#x, baseline), placed(place, this.#x + width * stretch, baseline)];
      const middle = placed(place, this.#x + (width * stretch) / 2, baseline + MIDDLE * size);
      for (const text of String(glyph.unicode).normalize("NFKC").replace(/\s/g, "")) {
        const letter = { text, start, end, size: Math.abs(size) * Math.hypot(place[2], place[3]), isCovered: false };
        this.all.push(letter);
        // Text that a program recognised on a scan is invisible anyway, and stands for what people see above it.
        if (mode < INVISIBLE) getOrCreate(this.#bands, bandOf(middle[1]), () => []).push({ letter, middle });
      }
      this.#x += (width + letterGap + (glyph.isSpace === true ? wordGap : 0)) * stretch;
    }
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
