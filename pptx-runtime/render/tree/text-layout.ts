/** Laid-out text. Positions are pixels from the top-left corner of the frame's content area, inside its insets. */
import type { Sides } from "../../../ooxml/drawing/portable.ts";
import type { TextAlign, TextAnchor, TextAutofit, TextWarp, VerticalText } from "../../file/index.ts";
import type { RenderFill, RenderGlow, RenderGradient } from "./styles.ts";
import type { PxRect } from "./viewport.ts";

/** A turned run pivots about the top-left corner of its em box, this many font sizes above its baseline. */
export const TURN_PIVOT_EM = 0.8;

export interface TextLayout {
  lines: TextLine[];
  insets: Sides;
  anchor: TextAnchor;
  /** The text stands in the middle of its frame as a whole. */
  isCentered?: boolean;
  /** The content area, if the text is rotated against its shape. */
  turned?: TurnedArea;
  /** The share of its size at which the text is set; below 1 only when it shrinks to fit. */
  fontScale: number;
  lnSpcReduction?: number;
  /** The height of the stacked text before anchoring, paragraph spacing included; of columns, the tallest. */
  contentHeight: number;
  /** The width of all columns together, in vertical frames only. */
  contentWidth?: number;
  /** The lowest baseline plus descent before anchoring; in horizontal frames of one column only. */
  inkBottom?: number;
  wrap: boolean;
  autofit: TextAutofit;
  vert?: Exclude<VerticalText, "mongolianVert">;
  /** The colour and offset of the copy that stands for the text's depth. */
  extrusion?: { color: string; dx: number; dy: number };
  /** Painted bent to this figure, which fills the node's box. */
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
  /** Spaces at the end of the line were dropped. */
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

/** Raised and lowered text is set at this share of its size. */
export const RAISED_TEXT_SCALE = 2 / 3;

export interface GlyphEffects {
  outline?: { color: string; widthPx: number };
  gradient?: RenderGradient;
  /** Shows through the letters in place of their colour. */
  texture?: RenderFill;
  glow?: RenderGlow;
  reflection?: true;
  shadow?: { color: string; blurPx: number; offsetX: number; offsetY: number; inner?: true };
}

/** One drawn piece of text: a word, a space, a full-width character or a bullet. */
export interface GlyphRun extends GlyphEffects {
  /** The text in logical order, even if `rtl` is set. */
  text: string;
  x: number;
  baselineY: number;
  /** The family to draw with: that of the face which measured the text. */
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
  /** Set smaller than the text is in the document, since it stands for small letters; see `statedSizePx`. */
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
  /** The text comes from a field: the page's number or the date. */
  isField?: true;
  /** The position among the paragraph's pieces in reading order. */
  logicalOrder?: number;
  ascentPx: number;
  isBullet?: true;
  /** The picture of a bullet, which is painted in place of the text. */
  dataUrl?: string;
  /** Added after each code point by justification. */
  justifyExtraPx?: number;
  /** A mark behind the end of its line, which it doesn't count for. */
  hangs?: true;
  /** Drawn turned a quarter clockwise. */
  rotate90?: true;
  /** Drawn turned a quarter counter-clockwise. */
  rotate270?: true;
  /** The box of the glyph outlines, true to within `inkEpsilonPx`; present only where that can be vouched for. */
  ink?: InkBox;
  inkEpsilonPx?: number;
}

/** A small capital is set at this share of its size. */
export const SMALL_CAPITAL_SCALE = 0.8;

/** The size to show to people and to write back, which for raised text and small capitals is not the size drawn. */
export function statedSizePx({
  fontSizePx,
  baselinePct,
  smallCapital,
}: Pick<GlyphRun, "fontSizePx" | "baselinePct" | "smallCapital">): number {
  return fontSizePx / ((baselinePct ? RAISED_TEXT_SCALE : 1) * (smallCapital ? SMALL_CAPITAL_SCALE : 1));
}
