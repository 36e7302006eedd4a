/** A resolved table style, and the format that it gives to each cell. */
import { compact } from "../../../../shared/index.ts";
import type { CellBorders } from "../records/elements.ts";
import type { FillModel, SolidFill, StrokeModel } from "../records/paint.ts";

export interface TablePartStyle {
  readonly fill?: FillModel;
  readonly textColor?: string;
  /** Whether the text is bold. A style can't make it normal. */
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
  "nwCell",
  "neCell",
  "swCell",
  "seCell",
] as const;

type TablePart = (typeof TABLE_PARTS)[number];

/** The borders around and within a row or a column. Null removes that of the whole table. */
export type PartEdges = Partial<Record<keyof CellBorders | "insideH" | "insideV", StrokeModel | null>>;

export interface TableStyleModel extends Partial<Record<TablePart, TablePartStyle>> {
  tblBg?: SolidFill;
  /** The background as a reference to a fill style of the theme. */
  tblBgRef?: { idx: number; phClr?: string };
  insideH?: StrokeModel;
  insideV?: StrokeModel;
  outer?: CellBorders;
  /** The border below the header row. */
  firstRowBottom?: StrokeModel;
  /** The border above the total row. */
  lastRowTop?: StrokeModel;
  partEdges?: Partial<Record<TablePart, PartEdges>>;
}

/** The parts of its style that a table uses. */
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

const ROW_PARTS: ReadonlySet<TablePart> = new Set(["band1H", "band2H", "firstRow", "lastRow"]);
const CORNERS: ReadonlySet<TablePart> = new Set(["nwCell", "neCell", "swCell", "seCell"]);

/** The parts of the style that apply to a cell, with increasing priority: its rows and columns, and a corner. */
function coveringParts(flags: TableStyleFlags, { r, c, nRows, nCols }: CellPlace): TablePart[] {
  const inFirstRow = flags.firstRow && r === 0;
  const inLastRow = flags.lastRow && r === nRows - 1;
  const inFirstCol = flags.firstCol && c === 0;
  const inLastCol = flags.lastCol && c === nCols - 1;
  const parts: (TablePart | false)[] = [
    flags.bandRow && !inFirstRow && !inLastRow && ((flags.firstRow ? r - 1 : r) % 2 === 0 ? "band1H" : "band2H"),
    flags.bandCol && !inFirstCol && !inLastCol && ((flags.firstCol ? c - 1 : c) % 2 === 0 ? "band1V" : "band2V"),
    inLastCol && "lastCol",
    inFirstCol && "firstCol",
    inLastRow && "lastRow",
    inFirstRow && "firstRow",
    inFirstRow && inFirstCol && "nwCell",
    inFirstRow && inLastCol && "neCell",
    inLastRow && inFirstCol && "swCell",
    inLastRow && inLastCol && "seCell",
  ];
  return parts.filter((part) => part !== false);
}

export function cellPartStyle(style: TableStyleModel, flags: TableStyleFlags, place: CellPlace): TablePartStyle {
  const merged = { ...style.wholeTbl };
  for (const part of coveringParts(flags, place)) Object.assign(merged, style[part]);
  return merged;
}

export function cellStyleBorders(style: TableStyleModel, flags: TableStyleFlags, place: CellPlace): CellBorders {
  const borders: PartEdges = wholeTableBorders(style, flags, place);
  for (const part of coveringParts(flags, place)) {
    const edges = style.partEdges?.[part];
    if (edges) Object.assign(borders, compact(bordersWithin(part, edges, place)));
  }
  const { l, r, t, b } = borders;
  return compact({ l: l ?? undefined, r: r ?? undefined, t: t ?? undefined, b: b ?? undefined });
}

/** The borders of a cell in the whole table. An inner border belongs to the cell above it or to the left of it. */
function wholeTableBorders(style: TableStyleModel, flags: TableStyleFlags, place: CellPlace): CellBorders {
  const { r, c, nRows, nCols } = place;
  const { outer = {} } = style;
  const when = (applies: boolean, border: StrokeModel | undefined) => (applies ? border : undefined);
  return {
    l: when(c === 0, outer.l),
    r: when(c === nCols - 1, outer.r) ?? when(c < nCols - 1, style.insideV),
    t: when(flags.lastRow && nRows > 1 && r === nRows - 1, style.lastRowTop) ?? when(r === 0, outer.t),
    b:
      when(flags.firstRow && nRows > 1 && r === 0, style.firstRowBottom) ?? (r === nRows - 1 ? outer.b : style.insideH),
  };
}

function bordersWithin(part: TablePart, edges: PartEdges, place: CellPlace): PartEdges {
  if (CORNERS.has(part)) return edges;
  return ROW_PARTS.has(part) ? rowBorders(edges, place) : columnBorders(edges, place);
}

function rowBorders({ l, r, t, b, insideV }: PartEdges, { c, nCols }: CellPlace): PartEdges {
  return { l: c === 0 ? l : undefined, r: c === nCols - 1 ? r : insideV, t, b };
}

function columnBorders({ l, r, t, b, insideH }: PartEdges, { r: row, nRows }: CellPlace): PartEdges {
  return { l, r, t: row === 0 ? t : undefined, b: row === nRows - 1 ? b : insideH };
}
