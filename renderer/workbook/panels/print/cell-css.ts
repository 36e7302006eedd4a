/** Converts the format of a cell to CSS for printing. */
import {
  BaselineOffset,
  BorderStyleTypes,
  CellValueType,
  HorizontalAlign,
  type IBorderStyleData,
  type ICellData,
  type IStyleData,
  type ITextStyle,
  type Nullable,
  VerticalAlign,
  WrapStrategy,
} from "@univerjs/core";
import type { CSSProperties } from "react";
import { fileFontFamily } from "../../fonts/index.ts";
import { isErrorText } from "../../formulas/index.ts";

type Look = "solid" | "dotted" | "dashed" | "double";

const LINES: Readonly<Partial<Record<BorderStyleTypes, readonly [width: number, look: Look]>>> = {
  [BorderStyleTypes.HAIR]: [1, "dotted"],
  [BorderStyleTypes.DOTTED]: [1, "dotted"],
  [BorderStyleTypes.DASHED]: [1, "dashed"],
  [BorderStyleTypes.DASH_DOT]: [1, "dashed"],
  [BorderStyleTypes.DASH_DOT_DOT]: [1, "dashed"],
  [BorderStyleTypes.DOUBLE]: [3, "double"],
  [BorderStyleTypes.MEDIUM]: [2, "solid"],
  [BorderStyleTypes.MEDIUM_DASHED]: [2, "dashed"],
  [BorderStyleTypes.MEDIUM_DASH_DOT]: [2, "dashed"],
  [BorderStyleTypes.MEDIUM_DASH_DOT_DOT]: [2, "dashed"],
  [BorderStyleTypes.SLANT_DASH_DOT]: [2, "dashed"],
  [BorderStyleTypes.THICK]: [3, "solid"],
};

interface PrintedLine {
  readonly width: number;
  readonly look: Look;
  readonly color: string;
}

export function printedLine(border: Nullable<IBorderStyleData>): PrintedLine | undefined {
  if (!border?.s) return undefined;
  const [width, look] = LINES[border.s] ?? [1, "solid"];
  return { width, look, color: border.cl?.rgb ?? "#000" };
}

const HORIZONTAL: Readonly<Partial<Record<HorizontalAlign, CSSProperties["textAlign"]>>> = {
  [HorizontalAlign.LEFT]: "left",
  [HorizontalAlign.CENTER]: "center",
  [HorizontalAlign.RIGHT]: "right",
  [HorizontalAlign.JUSTIFIED]: "justify",
  [HorizontalAlign.DISTRIBUTED]: "justify",
};

const VERTICAL: Readonly<Partial<Record<VerticalAlign, CSSProperties["verticalAlign"]>>> = {
  [VerticalAlign.TOP]: "top",
  [VerticalAlign.MIDDLE]: "middle",
};

function edge(border: Nullable<IBorderStyleData>): string | undefined {
  const line = printedLine(border);
  return line && `${line.width}px ${line.look} ${line.color}`;
}

function unaligned(cell: Nullable<ICellData>): CSSProperties["textAlign"] {
  if (cell?.t === CellValueType.NUMBER) return "right";
  return cell?.t === CellValueType.BOOLEAN || isErrorText(cell?.v) ? "center" : "left";
}

/** The size of subscripts and superscripts, relative to other text. */
const SMALL_LETTERS = 0.6;

const isOn = (line: Nullable<{ readonly s?: number }>) => line?.s === 1;

const family = (name: string) => `"${fileFontFamily(name).replace(/["\\]/g, "")}", sans-serif`;

export function textLines({ ul, st }: ITextStyle): string | undefined {
  return [isOn(ul) && "underline", isOn(st) && "line-through"].filter(Boolean).join(" ") || undefined;
}

/** The CSS for a part of a text whose format differs from that of its cell. */
export function lettersCss({ ff, fs, bl, it, cl, va, ...lines }: ITextStyle): CSSProperties {
  const isSmall = va === BaselineOffset.SUBSCRIPT || va === BaselineOffset.SUPERSCRIPT;
  return {
    fontFamily: ff ? family(ff) : undefined,
    fontSize: fs ? `${fs * (isSmall ? SMALL_LETTERS : 1)}pt` : isSmall ? `${SMALL_LETTERS}em` : undefined,
    fontWeight: bl === undefined ? undefined : bl === 1 ? 700 : 400,
    fontStyle: it === undefined ? undefined : it === 1 ? "italic" : "normal",
    textDecoration: textLines(lines),
    color: cl?.rgb || undefined,
    // Subscripts and superscripts don't change the height of the line.
    ...(isSmall && { lineHeight: 0, verticalAlign: va === BaselineOffset.SUBSCRIPT ? "sub" : "super" }),
  };
}

export function cellCss(style: IStyleData, cell: Nullable<ICellData>): CSSProperties {
  const isWrapped = style.tb === WrapStrategy.WRAP;
  return {
    fontFamily: style.ff ? family(style.ff) : undefined,
    fontSize: `${style.fs ?? 11}pt`,
    fontWeight: style.bl === 1 ? 700 : undefined,
    fontStyle: style.it === 1 ? "italic" : undefined,
    color: style.cl?.rgb || undefined,
    background: style.bg?.rgb || undefined,
    textAlign: HORIZONTAL[style.ht ?? HorizontalAlign.UNSPECIFIED] ?? unaligned(cell),
    textAlignLast: style.ht === HorizontalAlign.DISTRIBUTED ? "justify" : undefined,
    verticalAlign: VERTICAL[style.vt ?? VerticalAlign.UNSPECIFIED] ?? "bottom",
    whiteSpace: isWrapped ? "pre-wrap" : "pre",
    // Long words are broken, as in the grid. This concerns account numbers and links.
    overflowWrap: isWrapped ? "anywhere" : undefined,
    // On pages that are scaled down, Chinese characters would touch the line above otherwise.
    lineHeight: isWrapped ? 1.2 : 1,
    paddingLeft: style.pd?.l ? `${style.pd.l}px` : undefined,
    borderTop: edge(style.bd?.t),
    borderBottom: edge(style.bd?.b),
    borderLeft: edge(style.bd?.l),
    borderRight: edge(style.bd?.r),
  };
}
