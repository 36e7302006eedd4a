/** The words of a page as runs of letters, each where it stands for somebody who reads it. */
import type { TextContent } from "pdfjs-dist/types/src/display/api.js";
import { symbolRunText } from "../../../ooxml/symbols/portable.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { type Matrix, matrixOf, placed, turned, within } from "./geometry.ts";
import { withoutRadicals } from "./radicals.ts";

export interface Run {
  readonly text: string;
  readonly left: number;
  readonly right: number;
  /** On which its letters stand. */
  readonly baseline: number;
  readonly size: number;
  readonly isRightToLeft?: boolean;
  /** Stands alone, perhaps over several lines: a table, or a remark about a picture. */
  readonly isBlock?: boolean;
}

/** Runs that are read in one direction, and how the page is to be turned for that. */
export interface Writing {
  readonly view: Matrix;
  readonly runs: readonly Run[];
}

interface Glyphs {
  readonly text: string;
  readonly isRightToLeft: boolean;
  /** In the direction of reading; its letters are as high as `size`. */
  readonly length: number;
  readonly size: number;
  readonly isVertical: boolean;
  readonly start: readonly [x: number, y: number];
  readonly angle: number;
}

const DEGREE = Math.PI / 180;
const SYMBOL = /[\uf000-\uf0ff]/g;
/**
 * A program that lacks a font of symbols takes one of letters, and prints the same empty sign for a tick as for a box
 * without one.
 */
const MISSING = "\ufffd";
const LETTERS = /\p{Script=Han}|[a-z]{2}/iu;
/** Scanned pages lie a little askew, and their words with them. */
const SKEW = 10;
const STEP = 5;

/** The direction of most of the page comes first. */
export function writingsOf({ items, styles }: TextContent, viewport: Matrix): Writing[] {
  const scale = Math.hypot(viewport[0], viewport[1]);
  const byDirection = new Map<number, Glyphs[]>();
  const written = items.flatMap((item) => ("str" in item ? [item] : []));
  const fontsOfLetters = new Set(written.filter(({ str }) => LETTERS.test(str)).map(({ fontName }) => fontName));
  for (const item of written) {
    if (!item.str.trim()) continue;
    const [a, b, c, d, e, f] = within(viewport, matrixOf(item.transform));
    const isVertical = styles[item.fontName]?.vertical === true;
    const angle = (isVertical ? Math.atan2(-d, -c) : Math.atan2(b, a)) / DEGREE;
    const square = Math.round(angle / 90) * 90;
    const direction = (Math.abs(angle - square) < SKEW ? square : Math.round(angle / STEP) * STEP) % 360;
    const glyphs: Glyphs = {
      text: fontsOfLetters.has(item.fontName) ? item.str.replace(SYMBOL, MISSING) : item.str,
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
      return { view: within(back, viewport), runs: withoutShadows(all.map((one) => runOf(one, back))) };
    });
}

function runOf({ text, isRightToLeft, length, size, isVertical, start }: Glyphs, back: Matrix): Run {
  const [left, y] = placed(back, ...start);
  // The letters of a vertical line hang on its middle.
  const baseline = isVertical ? y + size * 0.35 : y;
  return { text: legible(text), left, right: left + length, baseline, size, ...(isRightToLeft && { isRightToLeft }) };
}

/** Some programs print bold letters by drawing them twice. */
function withoutShadows(runs: readonly Run[]): Run[] {
  const seen = new Map<string, Run[]>();
  return runs.filter((run) => {
    const same = getOrCreate(seen, run.text, () => []);
    const near = run.size * 0.15;
    const isShadow = same.some(
      ({ left, baseline }) => Math.abs(left - run.left) < near && Math.abs(baseline - run.baseline) < near,
    );
    if (!isShadow) same.push(run);
    return !isShadow;
  });
}

/** What office programs draw with fonts of small pictures. All else is taken for a sign of the Symbol font, such as ±. */
const SYMBOLS: Readonly<Record<string, string>> = {
  "\uf052": "☑",
  "\uf0fe": "☑",
  "\uf054": "☒",
  "\uf0fd": "☒",
  "\uf06f": "□",
  "\uf0a3": "□",
  "\uf0a8": "□",
  "\uf0fc": "✓",
  "\uf0fb": "✗",
  "\uf0b7": "•",
  "\uf0a7": "▪",
  "\uf06e": "■",
  "\uf06c": "●",
  "\uf0d8": "➢",
};

function legible(text: string): string {
  return (
    withoutRadicals(text)
      // Arabic letters as they are joined, and then the marks of vertical lines.
      .replace(/[\uFB1D-\uFDFF\uFE70-\uFEFE]/g, (form) => form.normalize("NFKC"))
      .replace(/[\uFE10-\uFE19\uFE30-\uFE4F]/g, (mark) => fullWidth(mark.normalize("NFKC")))
      .replace(SYMBOL, (symbol) => SYMBOLS[symbol] ?? symbolRunText(symbol))
  );
}

function fullWidth(mark: string): string {
  return mark.replace(/^[!-~]$/, (narrow) => String.fromCharCode(narrow.charCodeAt(0) + 0xfee0));
}
