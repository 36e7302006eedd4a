/** What is said in sentences: points below each other, running text, and the page's conclusion. */
import { sumOf } from "../../../shared/index.ts";
import type { BlockOf } from "../blocks/content-block.ts";
import { bar, box, type Paragraph, type Sheet } from "./drawing.ts";
import { ground } from "./panels.ts";
import type { Piece } from "./piece.ts";
import { heightOf, largestFit, type TextLine } from "./type-fit.ts";

const SIZES: readonly [number, ...number[]] = [28, 26, 25, 24, 23, 22, 21, 20, 19, 18, 17, 16];
const STATEMENT_SIZES: readonly [number, ...number[]] = [38, 35, 32, 30, ...SIZES];
const USUAL = 22;
const SMALLEST = 16;
const SPACING = 112;
const MARKER = { w: 44, square: 10 };
/** What stands before a colon is read first, as long as it is short. */
const LEAD = /^[^：:。，,]{2,16}[：:]/u;
const CALLOUT = { x: 28, y: 18, bar: 6, most: 26 };

export function pointsPiece(sheet: Sheet, { items, numbered }: BlockOf<"bullets">, width: number): Piece {
  const { palette } = sheet;
  const inner = width - MARKER.w;
  const line = (text: string, size: number): TextLine => ({ text, size, spacing: SPACING });
  const heights = (size: number) => items.map((item) => heightOf([line(item, size)], inner));
  const high = (size: number, extra: number) => sumOf(heights(size)) + items.length * extra;
  return {
    least: high(SMALLEST, 8),
    ideal: high(USUAL, 28),
    most: high(SIZES[0], 112),
    draw(room) {
      const size = largestFit(SIZES, (candidate) => high(candidate, 20) <= room.h);
      const spare = Math.max(0, (room.h - high(size, 0)) / items.length);
      let y = room.y;
      return heights(size).flatMap((height, at) => {
        const text = items[at] ?? "";
        const row = { ...room, y, h: height + spare };
        y += row.h;
        const lead = LEAD.exec(text)?.[0];
        const said: Paragraph = { ...line(text, size), color: palette.text, ...(lead && { lead }) };
        const numeral = { text: String(at + 1), size: size + 4, isBold: true, color: palette.accentText };
        const square = { x: row.x, y: row.y + row.h / 2 - MARKER.square / 2, w: MARKER.square, h: MARKER.square };
        return [
          ...(at > 0 ? [bar(sheet, { ...row, h: 1 }, palette.line)] : []),
          numbered
            ? box(sheet, { ...row, w: MARKER.w }, [numeral], { anchor: "ctr" })
            : bar(sheet, square, palette.accent, palette.corners === "round" ? "ellipse" : "rect"),
          box(sheet, { ...row, x: row.x + (numbered ? MARKER.w : 28), w: inner }, [said], { anchor: "ctr" }),
        ];
      });
    },
  };
}

/** Alone on its page, it is a statement. */
export function textPiece(sheet: Sheet, text: string, width: number, isAlone: boolean): Piece {
  const sizes = isAlone ? STATEMENT_SIZES : SIZES;
  const at = (size: number): TextLine => ({ text, size, spacing: 120 });
  return {
    least: heightOf([at(SMALLEST)], width),
    ideal: heightOf([at(USUAL)], width),
    most: heightOf([at(sizes[0])], width) + 16,
    draw(room) {
      const size = largestFit(sizes, (candidate) => heightOf([at(candidate)], room.w) <= room.h);
      return [box(sheet, room, [{ ...at(size), color: sheet.palette.text }])];
    },
  };
}

/** Some pages hang on one sentence, and this is where it stands. */
export function calloutPiece(sheet: Sheet, { text }: Pick<BlockOf<"callout">, "text">, width: number): Piece {
  const { palette } = sheet;
  const inner = width - 2 * CALLOUT.x;
  const at = (size: number): TextLine => ({ text, size, isBold: true });
  const high = (size: number) => heightOf([at(size)], inner) + 2 * CALLOUT.y;
  return {
    least: high(SMALLEST),
    ideal: high(USUAL),
    most: high(CALLOUT.most) + 24,
    draw(room) {
      const size = largestFit(SIZES, (candidate) => candidate <= CALLOUT.most && high(candidate) <= room.h + 1);
      const fill = { band: palette.strong, tint: palette.soft, bar: undefined }[palette.callout];
      const color = fill === palette.strong ? palette.on(palette.strong) : palette.strong;
      const marks = palette.callout === "band" ? [] : [bar(sheet, { ...room, w: CALLOUT.bar }, palette.accent)];
      return [
        ...(fill ? ground(sheet, room, fill) : []),
        ...marks,
        box(sheet, { ...room, x: room.x + CALLOUT.x, w: inner }, [{ ...at(size), color }], { anchor: "ctr" }),
      ];
    },
  };
}
