/** Pens, brushes and fonts, which are almost the same in both formats. */
import type { Typeface } from "../fonts.ts";
import type { Reader } from "../reader.ts";
import type { Pixels } from "./dib.ts";

/** 0xRRGGBB */
export type Color = number;

export const BLACK = 0x000000;
export const WHITE = 0xffffff;
export const PEN_NULL = 5;

export interface Pen {
  readonly kind: "pen";
  /** The dash style in the low four bits; above them cap and join. */
  readonly style: number;
  /** The width in logical units. 0 is the thinnest line. */
  readonly width: number;
  readonly color: Color;
  /** The lengths of dashes and gaps, alternating, in logical units. */
  readonly dashes?: readonly number[];
}

export interface Brush {
  readonly kind: "brush";
  /** Absent on the null brush. */
  readonly color?: Color;
  readonly hatch?: number;
  /** The pixels of a bitmap brush, whose `color` is their average. */
  readonly pattern?: Pixels;
}

export interface Font extends Typeface {
  readonly kind: "font";
  /** The height in logical units. A negative value is the font size, and a positive one the line height. */
  readonly height: number;
  /** Tenths of a degree, counter-clockwise. */
  readonly escapement: number;
  readonly charset: number;
}

/** Palettes and regions aren't used, but have a place in the table of objects. */
export type GdiObject = Pen | Brush | Font | { readonly kind: "other" };

export const BLACK_PEN: Pen = { kind: "pen", style: 0, width: 0, color: BLACK };
export const WHITE_BRUSH: Brush = { kind: "brush", color: WHITE };
export const DEFAULT_FONT: Font = {
  kind: "font",
  family: "Arial",
  height: -12,
  escapement: 0,
  charset: 0,
  bold: false,
  italic: false,
  underline: false,
  strikeOut: false,
};
const FIXED_FONT: Font = { ...DEFAULT_FONT, family: "Courier New" };

export const STOCK_OBJECTS: Readonly<Record<number, GdiObject>> = {
  0: WHITE_BRUSH,
  1: { kind: "brush", color: 0xc0c0c0 },
  2: { kind: "brush", color: 0x808080 },
  3: { kind: "brush", color: 0x404040 },
  4: { kind: "brush", color: BLACK },
  5: { kind: "brush" },
  6: { ...BLACK_PEN, color: WHITE },
  7: BLACK_PEN,
  8: { ...BLACK_PEN, style: PEN_NULL },
  10: FIXED_FONT,
  11: FIXED_FONT,
  12: DEFAULT_FONT,
  13: DEFAULT_FONT,
  14: DEFAULT_FONT,
  17: DEFAULT_FONT,
};

export function readColor(data: Reader): Color {
  const color = (data.u8() << 16) | (data.u8() << 8) | data.u8();
  data.skip(1);
  return color;
}

export function cssColor(color: Color): string {
  return `#${color.toString(16).padStart(6, "0")}`;
}

export function logicalBrush(style: number, color: Color, hatch: number): Brush {
  if (style === 1) return { kind: "brush" };
  return style === 2 ? { kind: "brush", color, hatch } : { kind: "brush", color };
}

/** Creates a brush for a bitmap. It paints the bitmap's average colour. Only bitwise operations use the pixels. */
export function patternBrush(pattern: Pixels | undefined): Brush {
  if (!pattern) return { kind: "brush", color: 0xc0c0c0 };
  const mean = (channel: number) => {
    let sum = 0;
    for (let at = channel; at < pattern.data.length; at += 4) sum += pattern.data[at] ?? 0;
    return Math.round((4 * sum) / pattern.data.length);
  };
  return { kind: "brush", color: (mean(0) << 16) | (mean(1) << 8) | mean(2), pattern };
}

/** The two formats differ in the width of the first five fields, and in how the name is written. */
export function readFont(data: Reader, field: "i16" | "i32", readName: (charset: number) => string): Font {
  const [height = 0, , escapement = 0, , weight = 0] = data.list(field, 5);
  const [italic, underline, strikeOut, charset = 0] = data.list("u8", 8);
  return {
    kind: "font",
    // An at sign marks the vertical variant of an East Asian family.
    family: readName(charset).replace(/^@/, "") || DEFAULT_FONT.family,
    height: height || DEFAULT_FONT.height,
    escapement,
    charset,
    bold: weight >= 600,
    italic: Boolean(italic),
    underline: Boolean(underline),
    strikeOut: Boolean(strikeOut),
  };
}
