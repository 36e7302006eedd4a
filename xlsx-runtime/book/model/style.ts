/**
 * How a cell looks. Colours are "FF112233" with the alpha first, "#112233", or "theme:4" with an optional ":tint:0.4".
 */
export interface CellFont {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly strike?: boolean;
  /** "single", "double", "singleAccounting", "doubleAccounting" or "none". */
  readonly underline?: string;
  /** The font size in points. */
  readonly size?: number;
  readonly name?: string;
  readonly family?: number;
  readonly scheme?: string;
  readonly charset?: number;
  readonly vertAlign?: string;
  readonly color?: string;
}

export interface PatternFill {
  readonly type: "pattern";
  readonly pattern?: string;
  readonly fgColor?: string;
  readonly bgColor?: string;
}

export interface GradientFill {
  readonly type: "gradient";
  readonly gradientType?: string;
  readonly degree?: number;
  readonly left?: number;
  readonly right?: number;
  readonly top?: number;
  readonly bottom?: number;
  readonly stops: readonly { readonly position: number; readonly color: string }[];
}

export type CellFill = PatternFill | GradientFill;

export interface BorderSide {
  readonly style?: string;
  readonly color?: string;
}

export interface CellBorder {
  readonly left?: BorderSide;
  readonly right?: BorderSide;
  readonly top?: BorderSide;
  readonly bottom?: BorderSide;
  readonly diagonal?: BorderSide;
  readonly diagonalUp?: boolean;
  readonly diagonalDown?: boolean;
}

export interface CellAlignment {
  readonly horizontal?: string;
  readonly vertical?: string;
  readonly wrapText?: boolean;
  readonly shrinkToFit?: boolean;
  readonly textRotation?: number;
  readonly indent?: number;
  readonly readingOrder?: number;
}

export interface CellStyle {
  readonly font?: CellFont;
  readonly fill?: CellFill;
  readonly border?: CellBorder;
  readonly alignment?: CellAlignment;
  /** A code, or the number of a built-in format, whose code may differ by country. */
  readonly numberFormat?: string | number;
  /** Cells are locked and their formulas shown, unless this says otherwise. */
  readonly locked?: boolean;
  readonly hidden?: boolean;
}
