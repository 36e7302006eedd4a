/** Draws texts that are distributed over the width of their cell, and texts that are shrunk to fit it. */
import { BooleanNumber, HorizontalAlign, VerticalAlign } from "@univerjs/core";
import { DocSimpleSkeleton, Font, FontCache, Text } from "@univerjs/engine-render";
import type { GridStyle } from "../../journal/index.ts";
import { FONT_SIZE } from "./line-heights.ts";

const MIN_SIZE = 1;

/** The factor by which a text has to be shrunk to fit the width. */
export function shrinkage(text: string, fontStyle: string, width: number): number {
  const wanted = FontCache.getMeasureText(text, fontStyle).width;
  const size = Number(FONT_SIZE.exec(fontStyle)?.[1]);
  if (wanted <= width || !size) return 1;
  // Font sizes are rounded to half points, which are as sharp as whole ones.
  return Math.max(MIN_SIZE, Math.floor((size * 2 * Math.max(0, width)) / wanted) / 2) / size;
}

// Space is added between Chinese characters, but not between the letters of a word.
const WIDE = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u3000-\u303F\uFF00-\uFFEF`;
const PIECE = new RegExp(`[${WIDE}]|[^\\s${WIDE}]+`, "gu");

interface Piece {
  readonly text: string;
  readonly left: number;
  readonly width: number;
}

/**
 * Distributes the parts of a text from one edge to the other. Undefined if it has only one part, or if there is no
 * room.
 */
export function spreadOut(text: string, fontStyle: string, width: number): Piece[] | undefined {
  const pieces = (text.match(PIECE) ?? []).map((piece) => ({
    text: piece,
    width: FontCache.getMeasureText(piece, fontStyle).width,
  }));
  const free = pieces.reduce((rest, piece) => rest - piece.width, width);
  if (pieces.length < 2 || free < 0) return undefined;
  let left = 0;
  return pieces.map((piece) => {
    const placed = { ...piece, left };
    left += piece.width + free / (pieces.length - 1);
    return placed;
  });
}

interface DrawnCell {
  readonly fontCache?: { readonly style?: GridStyle | null };
}

let isPatched = false;

export function patchFittedTexts(): void {
  if (isPatched) return;
  isPatched = true;
  let shrinks = false;
  const drawCell = Reflect.get(Font.prototype, "_renderText") as (...args: unknown[]) => void;
  Reflect.set(Font.prototype, "_renderText", function (this: Font, ...args: unknown[]): void {
    const [, , , cell] = args;
    shrinks = (cell as DrawnCell).fontCache?.style?.shrinks === BooleanNumber.TRUE;
    drawCell.apply(this, args);
    shrinks = false;
  });

  const draw = Text.drawWith;
  Text.drawWith = function (this: typeof Text, context, given, layout) {
    const { text, warp, width, height, top = 0, left = 0, hAlign, vAlign = VerticalAlign.TOP } = given;
    const share = shrinks && !warp ? shrinkage(text, given.fontStyle, width) : 1;
    const fontStyle =
      share < 1 ? given.fontStyle.replace(FONT_SIZE, (size) => `${Number(size) * share}`) : given.fontStyle;
    const props = { ...given, fontStyle };
    const isSpread = hAlign === HorizontalAlign.DISTRIBUTED;
    if (!isSpread && !(hAlign === HorizontalAlign.JUSTIFIED && warp))
      return draw.call(this, context, props, share < 1 ? undefined : layout);
    const lines = new DocSimpleSkeleton(text, fontStyle, Boolean(warp), width, Number.POSITIVE_INFINITY).calculate();
    const total = lines.reduce((sum, line) => sum + line.height, 0);
    const room = Math.max(0, height - total);
    let lineTop = top + (vAlign === VerticalAlign.TOP ? 0 : vAlign === VerticalAlign.MIDDLE ? room / 2 : room);
    for (const [at, line] of lines.entries()) {
      const isFilled = isSpread || at < lines.length - 1;
      const pieces = isFilled ? spreadOut(line.text, fontStyle, width) : undefined;
      const whole = { text: line.text.trim(), left: 0, width };
      const place = { top: lineTop, height: line.height, vAlign: VerticalAlign.TOP, warp: false };
      for (const piece of pieces ?? [whole])
        draw.call(this, context, {
          ...props,
          ...place,
          ...piece,
          left: left + piece.left,
          hAlign: pieces || !isSpread ? HorizontalAlign.LEFT : HorizontalAlign.CENTER,
        });
      lineTop += line.height;
    }
    return total;
  };
}
