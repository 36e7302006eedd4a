/** Reads the text of a page as runs of letters, each with its place in the direction of reading. */
import type { TextContent } from "pdfjs-dist/types/src/display/api.js";
import { getOrCreate } from "../../../shared/index.ts";
import { type Matrix, matrixOf, placed, turned, within } from "./geometry.ts";
import { withoutRadicals } from "./radicals.ts";

export interface Run {
  readonly text: string;
  readonly left: number;
  readonly right: number;
  readonly baseline: number;
  readonly size: number;
  /** The index in the order of drawing. Undefined for text that isn't drawn as text, such as a tick. */
  readonly order?: number;
  readonly isRightToLeft?: boolean;
  /** Whether the run is a block such as a whole table, which may have several lines. No other run is beside it. */
  readonly isBlock?: boolean;
  /** Whether the text is rotated by 90° in a cell. */
  readonly isTurned?: boolean;
  /** The extent of the text, including the line below it and the spaces between it and the next text. */
  readonly reach?: { readonly from: number; readonly to: number };
  /**
   * Whether a space was written after the text, even at the end of a line. Undefined if the program doesn't write any
   * there.
   */
  readonly isBeforeSpace?: boolean;
}

/** All runs with the same direction of reading, and the matrix that rotates the page so that they are horizontal. */
export interface Writing {
  readonly view: Matrix;
  readonly runs: readonly Run[];
}

/** The runs that are drawn as text, in the order of drawing. */
export function inDrawnOrder(runs: readonly Run[]): Run[] {
  return runs.filter(({ order }) => order !== undefined).sort((one, other) => orderOf(one) - orderOf(other));
}

export function orderOf({ order = Number.POSITIVE_INFINITY }: Run): number {
  return order;
}

interface Glyphs {
  readonly text: string;
  readonly order: number;
  readonly isRightToLeft: boolean;
  /** Measured in the direction of reading. `size` is the height of the letters. */
  readonly length: number;
  readonly size: number;
  readonly isVertical: boolean;
  readonly start: readonly [x: number, y: number];
  readonly angle: number;
}

const DEGREE = Math.PI / 180;
/**
 * In degrees: the maximum skew of a horizontal or vertical text, since pages are never scanned quite straight, and the
 * precision of all other directions.
 */
const SKEW = 10;
const STEP = 5;

/** Groups a page's text by direction. The direction with the most text comes first. */
export function writingsOf({ items, styles }: TextContent, viewport: Matrix): Writing[] {
  const scale = Math.hypot(viewport[0], viewport[1]);
  const byDirection = new Map<number, Glyphs[]>();
  const written = items.flatMap((item) => ("str" in item ? [item] : []));
  for (const [order, item] of written.entries()) {
    if (!item.str.trim()) continue;
    const [a, b, c, d, e, f] = within(viewport, matrixOf(item.transform));
    const isVertical = styles[item.fontName]?.vertical === true;
    const angle = (isVertical ? Math.atan2(-d, -c) : Math.atan2(b, a)) / DEGREE;
    const square = Math.round(angle / 90) * 90;
    const direction = (Math.abs(angle - square) < SKEW ? square : Math.round(angle / STEP) * STEP) % 360;
    const glyphs: Glyphs = {
      text: item.str,
      order,
      isRightToLeft: item.dir === "rtl",
      length: (isVertical ? item.height : item.width) * scale,
      size: isVertical ? item.width * scale : Math.hypot(c, d),
      isVertical,
      start: [e, f],
      angle,
    };
    const key = (direction + 360) % 360;
    getOrCreate(byDirection, key, () => []).push(glyphs);
  }
  const lengthOf = (all: readonly Glyphs[]) => all.reduce((sum, { text }) => sum + text.length, 0);
  return [...byDirection]
    .sort(([, one], [, other]) => lengthOf(other) - lengthOf(one))
    .map(([direction, all]) => {
      const offs = all.map(({ angle }) => ((angle - direction + 540) % 360) - 180).sort((one, other) => one - other);
      const back = turned(-(direction + (offs[offs.length >> 1] ?? 0)) * DEGREE);
      return { view: within(back, viewport), runs: withoutDuplicates(all.map((one) => runOf(one, back))) };
    });
}

function runOf({ text, order, isRightToLeft, length, size, isVertical, start }: Glyphs, back: Matrix): Run {
  const [left, y] = placed(back, ...start);
  // Vertical text is centred on its line, and has no baseline.
  const baseline = isVertical ? y + size * 0.35 : y;
  return {
    text: legible(text),
    left,
    right: left + length,
    baseline,
    size,
    order,
    ...(isRightToLeft && { isRightToLeft }),
  };
}

/** Drops duplicates: some programs make letters bold by drawing them twice. */
function withoutDuplicates(runs: readonly Run[]): Run[] {
  const seen = new Map<string, Run[]>();
  return runs.filter((run) => {
    const same = getOrCreate(seen, run.text, () => []);
    const near = run.size * 0.15;
    const isDuplicate = same.some(
      ({ left, baseline }) => Math.abs(left - run.left) < near && Math.abs(baseline - run.baseline) < near,
    );
    if (!isDuplicate) same.push(run);
    return !isDuplicate;
  });
}

function legible(text: string): string {
  return (
    withoutRadicals(text)
      // Joined forms of Arabic letters become plain letters, and punctuation for vertical lines becomes ordinary
      // punctuation.
      .replace(/[\uFB1D-\uFDFF\uFE70-\uFEFE]/g, (form) => form.normalize("NFKC"))
      .replace(/[\uFE10-\uFE19\uFE30-\uFE4F]/g, (mark) => fullWidth(mark.normalize("NFKC")))
  );
}

function fullWidth(mark: string): string {
  return mark.replace(/^[!-~]$/, (narrow) => String.fromCharCode(narrow.charCodeAt(0) + 0xfee0));
}
