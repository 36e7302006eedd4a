/** A resolved table style, and what it gives each cell. */
import { compact } from "../../../../shared/index.ts";
import type { CellBorders } from "../records/elements.ts";
import type { SolidFill, StrokeModel } from "../records/paint.ts";

export interface TablePartStyle {
  readonly fill?: SolidFill;
  readonly textColor?: string;
  /** A style never switches bold off. */
  readonly bold?: true;
}

export const TABLE_PARTS = [
  "wholeTbl",
  "band1H",
  "band2H",
  "band1V",
  "band2V",
  "firstRow",
  "lastRow",
  "firstCol",
  "lastCol",
] as const;

export interface TableStyleModel extends Partial<Record<(typeof TABLE_PARTS)[number], TablePartStyle>> {
  tblBg?: SolidFill;
  /** The background as a reference to a fill style of the theme. */
  tblBgRef?: { idx: number; phClr?: string };
  insideH?: StrokeModel;
  insideV?: StrokeModel;
  outer?: CellBorders;
  /** The edge under the header row. */
  firstRowBottom?: StrokeModel;
  /** The edge over the total row. */
  lastRowTop?: StrokeModel;
}

/** The parts of its style that a table switches on. */
export type TableStyleFlags = Readonly<
  Record<"firstRow" | "lastRow" | "firstCol" | "lastCol" | "bandRow" | "bandCol", boolean>
>;

/** The row and the grid column where a cell starts, and the size of its table. */
export interface CellPlace {
  readonly r: number;
  readonly c: number;
  readonly nRows: number;
  readonly nCols: number;
}

/** The parts that cover a cell, merged from the whole table up to the header row. */
export function cellPartStyle(style: TableStyleModel, flags: TableStyleFlags, place: CellPlace): TablePartStyle {
  const { r, c, nRows, nCols } = place;
  const inFirstRow = flags.firstRow && r === 0;
  const inLastRow = flags.lastRow && r === nRows - 1;
  const inFirstCol = flags.firstCol && c === 0;
  const inLastCol = flags.lastCol && c === nCols - 1;
  const rowBand = (flags.firstRow ? r - 1 : r) % 2 === 0 ? style.band1H : style.band2H;
  const colBand = (flags.firstCol ? c - 1 : c) % 2 === 0 ? style.band1V : style.band2V;
  return {
    ...style.wholeTbl,
    ...(flags.bandRow && !inFirstRow && !inLastRow && rowBand),
    ...(flags.bandCol && !inFirstCol && !inLastCol && colBand),
    ...(inLastCol && style.lastCol),
    ...(inFirstCol && style.firstCol),
    ...(inLastRow && style.lastRow),
    ...(inFirstRow && style.firstRow),
  };
}

/** An inner edge is carried once: by the bottom of the cell above it, or the right of the cell to its left. */
export function cellStyleBorders(style: TableStyleModel, flags: TableStyleFlags, place: CellPlace): CellBorders {
  const { r, c, nRows, nCols } = place;
  const { outer = {} } = style;
  const when = (applies: boolean, border: StrokeModel | undefined) => (applies ? border : undefined);
  return compact({
    l: when(c === 0, outer.l),
    r: when(c === nCols - 1, outer.r) ?? when(c < nCols - 1, style.insideV),
    t: when(flags.lastRow && nRows > 1 && r === nRows - 1, style.lastRowTop) ?? when(r === 0, outer.t),
    b:
      when(flags.firstRow && nRows > 1 && r === 0, style.firstRowBottom) ?? (r === nRows - 1 ? outer.b : style.insideH),
  });
}
