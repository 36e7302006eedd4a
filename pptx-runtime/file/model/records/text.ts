/** Text bodies, paragraphs and runs. Inherited values are already included. */
import type { FontScriptHint, Sides } from "../../../../ooxml/drawing/portable.ts";
import type { GlowModel, ShadowModel } from "./effects.ts";
import type { GradientStop, ImageFill, PatternFill } from "./paint.ts";

export type TextAnchor = "top" | "middle" | "bottom";
export type TextAlign = "left" | "center" | "right" | "justify" | "distribute";
export type TextAutofit = "none" | "shrink" | "resize";
export type VerticalText = "eaVert" | "mongolianVert" | "vert" | "vert270" | "wordArtVert" | "wordArtVertRtl";

export interface TextExtrusion {
  color: string;
  depthEmu: number;
  /** The angles of the camera in degrees. */
  latDeg: number;
  lonDeg: number;
}

export interface TextBodyModel {
  paragraphs: ParagraphModel[];
  anchor?: TextAnchor;
  /** Whether the text is centred in its frame as a block, which is only as wide as its longest line. */
  isCentered?: true;
  /** The rotation of the text against its shape, clockwise. */
  rotationDeg?: number;
  /** The text stays horizontal even if its shape is rotated. */
  isUpright?: true;
  /** Distances of the text from the box edges, in EMU. */
  insets: Sides;
  autofit: TextAutofit;
  /**
   * Whether the text inherits shrinking to fit, without a setting of its own. It only begins to shrink after an edit.
   */
  shrinksOnceEdited?: true;
  /** The share of its size at which shrunk text is drawn; 1 is 100 %. */
  fontScale?: number;
  /** The share by which shrunk text reduces its line spacing. */
  lnSpcReduction?: number;
  wrap: boolean;
  vert?: VerticalText;
  /** The number of columns, if there are at least two. `spcCol` is the gap between them in EMU. */
  numCol?: number;
  spcCol?: number;
  extrusion3d?: TextExtrusion;
  warp?: TextWarp;
}

/** The figure to which text is bent. */
export interface TextWarp {
  /** A preset name, such as "textArchUp". */
  preset: string;
  adjust?: number;
  adjust2?: number;
}

/**
 * The look of a bullet. Its properties are inherited separately from the character. An empty colour or font is that of
 * the text.
 */
export interface BulletLook {
  color?: string;
  /** The font as written: a theme reference such as "+mj-lt" stays unresolved. */
  font?: string;
  /** The size in percent of the text size. */
  sizePct?: number;
}

/** A bullet. This isn't a union type, since edits change the type and keep everything else. */
export interface BulletModel extends BulletLook {
  type: "none" | "char" | "number";
  char?: string;
  /** The package path of the picture that replaces the character. */
  mediaRef?: string;
  /** The numbering scheme, such as "arabicPeriod". */
  numType?: string;
  /** The first number, if it is above 1. */
  startAt?: number;
  /** The inherited look, which is only used for drawing and never written. */
  inherited?: BulletLook;
}

export interface TabStop {
  /** The position in EMU from the side of the text at which the paragraph starts. */
  pos: number;
  align: "left" | "center" | "right";
}

/** The properties that a paragraph has itself or inherits from a list level. */
export interface ParagraphProperties {
  align?: TextAlign;
  /** The line spacing in percent of single spacing. */
  lineHeight?: number;
  /** The line spacing in points. */
  lineExact?: number;
  /** The space in points. */
  spaceBefore?: number;
  spaceAfter?: number;
  /** The space in percent of a line. */
  spaceBeforePct?: number;
  spaceAfterPct?: number;
  bullet?: BulletModel;
  /** The left margin of all lines in EMU. */
  marL?: number;
  /** The offset of the first line from `marL` in EMU. Negative for a hanging indent. */
  indent?: number;
  tabStops?: readonly TabStop[];
  /** The distance between default tab stops in EMU. By default, it is an inch. */
  tabSpacing?: number;
  /** Whether punctuation that doesn't fit can hang beyond the end of a line. */
  hangingPunct?: boolean;
}

/** The properties that a paragraph has itself. Inherited ones are never written. */
export interface PPrExplicit {
  align?: boolean;
  lnSpc?: boolean;
  spcBef?: boolean;
  spcAft?: boolean;
  bullet?: boolean;
  marL?: boolean;
  indent?: boolean;
}

export interface ParagraphModel extends ParagraphProperties {
  /** The runs. A line break is a run with a single line feed. */
  runs: RunModel[];
  /** An empty run with the format of new text, if that has a size. It is only used while the paragraph has no runs. */
  emptyRun?: RunModel;
  /** The list level, from 0. */
  level?: number;
  /**
   * The paragraph's own properties. Always present in a paragraph that was read, but not always in one that an edit has
   * created.
   */
  pPrExplicit?: PPrExplicit;
  /** Whether the paragraph is written from right to left. Its margin and its bullet are on the right then. */
  rtl?: boolean;
}

export interface TextOutline {
  color: string;
  widthEmu: number;
}

export interface TextGradient {
  stops: GradientStop[];
  /** The angle in 60000ths of a degree. */
  angle?: number;
}

/**
 * A run. The fields with "implicit", "inherited" and "follows" in their names tell which values aren't the run's own,
 * so that these aren't written. A run that was read always has `bold`, `italic` and `underline`.
 */
export interface RunModel {
  text: string;
  bold?: boolean;
  italic?: boolean;
  /** Whether a run inherits being bold. This and the next field matter since only differences are written. */
  inheritedBold?: boolean;
  inheritedItalic?: boolean;
  /** The capitals: "small" or "all". */
  cap?: string;
  underline?: boolean;
  underlineStyle?: string;
  /** The underline's colour, if it isn't the text's. */
  underlineColor?: string;
  /** Whether the run is only underlined because it is a link. */
  underlineImplicit?: boolean;
  strike?: boolean;
  strikeStyle?: string;
  /** The run's own fonts as written, including references to the theme. */
  latinFont?: string;
  eaFont?: string;
  csFont?: string;
  /** Whether the run has neither a Latin nor an East Asian font of its own. */
  fontImplicit?: boolean;
  /** Set by edits. True if all scripts have the same font, and false if only the East Asian font was set. */
  fontFamilyExplicit?: boolean;
  /** Whether an edit has set or removed the East Asian font. */
  eaFontExplicit?: boolean;
  /** The size in points. */
  fontSize?: number;
  fontSizeImplicit?: boolean;
  /** The spacing in points. */
  letterSpacing?: number;
  /** The minimum font size for kerning, in points. */
  kern?: number;
  /** The distance above the baseline in percent of the font size. Negative for lowered text. */
  baseline?: number;
  /** The font family for drawing the run, which depends on the script of its text. */
  fontFamily?: string;
  /** The font of Latin letters in a Chinese run, and of Chinese ones in a Latin run, if it isn't `fontFamily`. */
  latinFamily?: string;
  eaFamily?: string;
  /** The script for choosing a replacement if `fontFamily` is missing. */
  fontScriptHint?: FontScriptHint;
  color?: string;
  /** Whether the colour isn't written as an RGB value. */
  colorFollowsTheme?: boolean;
  colorInherited?: boolean;
  highlight?: string;
  outline?: TextOutline;
  /** Only the outline of the letters is visible. */
  hollow?: true;
  shadow?: ShadowModel;
  gradient?: TextGradient;
  /** A fill that replaces the colour of the letters. */
  texture?: ImageFill | PatternFill;
  glow?: GlowModel;
  reflection?: boolean;
  hyperlinkRId?: string;
  /** The target of a link: an address, or "slide:" and the position of a slide, counted from 0. */
  hyperlink?: string;
  hyperlinkAction?: string;
  hyperlinkTooltip?: string;
  /** The type of a field, such as "slidenum". */
  field?: string;
}
