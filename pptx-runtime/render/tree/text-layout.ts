/** Laid-out text. Positions are pixels from the top-left corner of the frame's content area, inside its insets. */
import type { Sides } from "../../../ooxml/drawing/portable.ts";
import type { TextAlign, TextAnchor, TextAutofit, TextWarp, VerticalText } from "../../file/index.ts";
import type { RenderFill, RenderGlow, RenderGradient } from "./styles.ts";
import type { PxRect } from "./viewport.ts";

/**
 * The height of a rotated run's pivot above its baseline, in font sizes. The pivot is the top-left corner of the run's
 * em box.
 */
export const TURN_PIVOT_EM = 0.8;

export interface TextLayout {
  lines: TextLine[];
  insets: Sides;
  anchor: TextAnchor;
  /** Whether the text is centred in its frame as a block. */
  isCentered?: boolean;
  /** The content area, if the text is rotated against its shape. */
  turned?: TurnedArea;
  /** The scale of the text's size, which is below 1 if it shrinks to fit. */
  fontScale: number;
  lnSpcReduction?: number;
  /**
   * The height of the text before anchoring, including the spacing of paragraphs. With several columns, that of the
   * tallest one.
   */
  contentHeight: number;
  /** The width of all columns together, in vertical frames only. */
  contentWidth?: number;
  /** The lowest baseline plus descent before anchoring; in horizontal frames of one column only. */
  inkBottom?: number;
  wrap: boolean;
  autofit: TextAutofit;
  vert?: Exclude<VerticalText, "mongolianVert">;
  /** The colour and offset of the second copy of the text, which shows its depth. */
  extrusion?: { color: string; dx: number; dy: number };
  /** The figure to which the text is bent. It fills the node's box. */
  warp?: TextWarp;
}

/** An area whose top-left corner is at (x, y) in the node's box, and which is rotated about that corner. */
export interface TurnedArea extends PxRect {
  rotationDeg: number;
}

export interface TextLine {
  /** The runs in visual order. */
  runs: GlyphRun[];
  /** The looks that text would have in an empty paragraph, in horizontal frames only. */
  emptyLook?: { bold?: boolean; italic?: boolean; color?: string };
  top: number;
  height: number;
  /** The baseline's distance from `top`, less the line's ascent; negative when the ascent rises above the line. */
  leadAbove?: number;
  /** The distance from `top` to the baseline plus descent; in horizontal frames only. */
  inkBottomOffset?: number;
  paraStart: boolean;
  /** Whether spaces at the end of the line were left out. */
  trailingSpace?: true;
  /** The index of the paragraph's run that holds the line break which ended this line. */
  softBreakAfter?: number;
  /** The paragraph's alignment, if it has one of its own. */
  align?: TextAlign;
  level?: number;
  marLPx?: number;
  indentPx?: number;
}

export interface InkBox {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

/** The scale of superscript and subscript, relative to the text's size. */
export const RAISED_TEXT_SCALE = 2 / 3;

export interface GlyphEffects {
  outline?: { color: string; widthPx: number };
  gradient?: RenderGradient;
  /** A fill that replaces the colour of the letters. */
  texture?: RenderFill;
  glow?: RenderGlow;
  reflection?: true;
  shadow?: { color: string; blurPx: number; offsetX: number; offsetY: number; inner?: true };
}

/** A part of the text that is drawn separately: a word, a space, a full-width character or a bullet. */
export interface GlyphRun extends GlyphEffects {
  /** The text in logical order, even if `rtl` is set. */
  text: string;
  x: number;
  baselineY: number;
  /** The font family to draw with, which was also used for measuring. */
  fontFamily: string;
  /** The family that the document asks for. */
  srcFontFamily?: string;
  fontSizePx: number;
  color: string;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  /** The format's name of an underline that is not a plain line. */
  underlineStyle?: string;
  /** The underline's colour, if it isn't the text's. */
  underlineColor?: string;
  strike?: true;
  /** The format's name of a strike-through that is not a single line. */
  strikeStyle?: string;
  highlight?: string;
  /** Whether the run is a small capital, which is smaller than the size in the document: see `statedSizePx`. */
  smallCapital?: true;
  /** The advance, letter spacing included. */
  widthPx: number;
  /** Added after each code point. */
  letterSpacingPx?: number;
  kerningOff?: true;
  /** The distance of raised text from the line's baseline, which is included in `baselineY`. */
  baselineShiftPx?: number;
  /** The raise in percent. With it, `fontSizePx` is smaller than in the document; see `statedSizePx`. */
  baselinePct?: number;
  rtl?: true;
  /** The index of the paragraph's run that the text comes from; absent on bullets. */
  srcRunIdx?: number;
  link?: string;
  /** Whether the text comes from a field, such as the page number or the date. */
  isField?: true;
  /** The position among the paragraph's pieces in reading order. */
  logicalOrder?: number;
  ascentPx: number;
  isBullet?: true;
  /** The picture of a bullet, which is painted in place of the text. */
  dataUrl?: string;
  /** Added after each code point by justification. */
  justifyExtraPx?: number;
  /** Whether the run is a punctuation mark beyond the end of its line. It doesn't count for the line's width. */
  hangs?: true;
  /** Whether the run is rotated clockwise by a quarter turn. */
  rotate90?: true;
  /** Whether the run is rotated counter-clockwise by a quarter turn. */
  rotate270?: true;
  /** The bounds of the glyph outlines, accurate to `inkEpsilonPx`. Only present if they are known for certain. */
  ink?: InkBox;
  inkEpsilonPx?: number;
}

/** The scale of small capitals, relative to the text's size. */
export const SMALL_CAPITAL_SCALE = 0.8;

/**
 * The size that is shown to people and written to the file. For superscript, subscript and small capitals, this isn't
 * the size in which they are drawn.
 */
export function statedSizePx({
  fontSizePx,
  baselinePct,
  smallCapital,
}: Pick<GlyphRun, "fontSizePx" | "baselinePct" | "smallCapital">): number {
  return fontSizePx / ((baselinePct ? RAISED_TEXT_SCALE : 1) * (smallCapital ? SMALL_CAPITAL_SCALE : 1));
}
