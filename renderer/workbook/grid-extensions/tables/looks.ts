/** The formats of tables and pivot tables. Like files, the grid has them with the table, and not in its cells. */
import { BooleanNumber, type IBorderStyleData, type IStyleData } from "@univerjs/core";
import type { CellArea, SheetTable, TableLook } from "../../../../shared/workbook/index.ts";
import { toGridBorderStyle } from "../../journal/index.ts";

/** A pivot table with the colours of its style. */
export interface PivotLook extends Pick<TableLook, "headerFill" | "headerFontColor" | "wholeTableFill" | "stripeFill"> {
  readonly range: CellArea;
  /** The number of rows that its headings take. */
  readonly headerRowCount: number;
  readonly hasGrandTotal: boolean;
}

/** The format that a cell gets from its pivot table. */
export function pivotLook(pivot: PivotLook, row: number): IStyleData {
  const { range, headerRowCount, headerFill, headerFontColor: color, stripeFill, wholeTableFill } = pivot;
  if (!(headerFill || wholeTableFill)) return {};
  const below = row - range.startRow - headerRowCount;
  const isBand = below < 0 || (pivot.hasGrandTotal && row === range.endRow);
  const fill = isBand ? headerFill : (below % 2 === 0 && stripeFill) || wholeTableFill;
  if (!fill) return {};
  return {
    bg: { rgb: fill },
    ...(isBand && { bl: BooleanNumber.TRUE }),
    ...(isBand && color && { cl: { rgb: color } }),
  };
}

/** The format that a cell gets from its table. Hidden rows above it can change its stripe. */
export function tableLook(
  table: SheetTable,
  row: number,
  column: number,
  isOddRow = (row - table.range.startRow - table.headerRowCount) % 2 === 0,
): IStyleData {
  const { range, headerRowCount, totalsRowCount = 0 } = table;
  const isHeader = row < range.startRow + headerRowCount;
  const isTotal = row > range.endRow - totalsRowCount;
  const isBody = !isHeader && !isTotal;
  const isFirstColumn = column === range.startColumn;
  const [isFirstInBody, isLastInBody] = [isBody && isFirstColumn, isBody && column === range.endColumn];
  const isOddColumn = (column - range.startColumn) % 2 === 0;
  const stripe =
    (isBody && table.showRowStripes && (isOddRow ? table.stripeFill : table.secondRowStripeFill)) ||
    (isBody && table.showColumnStripes && (isOddColumn ? table.columnStripeFill : table.secondColumnStripeFill));
  const fill =
    (isHeader && table.headerFill) ||
    (isTotal && table.totalRowFill) ||
    (isFirstInBody && table.firstColumnFill) ||
    (isLastInBody && table.lastColumnFill) ||
    stripe ||
    table.wholeTableFill;
  const color =
    (isHeader && ((isFirstColumn && table.firstHeaderCellFontColor) || table.headerFontColor)) ||
    (isTotal && table.totalRowFontColor) ||
    (isFirstInBody && table.firstColumnFontColor) ||
    (isLastInBody && table.lastColumnFontColor) ||
    table.bodyFontColor;
  const isBold =
    (isHeader && table.headerBold) ||
    (isTotal && table.totalRowBold) ||
    (isFirstInBody && table.firstColumnBold) ||
    (isLastInBody && table.lastColumnBold);
  const borders = tableBorders(table, row, column, isHeader, isTotal);
  return {
    ...(fill && { bg: { rgb: fill } }),
    ...(color && { cl: { rgb: color } }),
    ...(isBold && { bl: BooleanNumber.TRUE }),
    ...(Object.keys(borders).length > 0 && { bd: borders }),
  };
}

function tableBorders(table: SheetTable, row: number, column: number, isHeader: boolean, isTotal: boolean) {
  const { range } = table;
  const edge = (color: string | undefined, style = "thin"): IBorderStyleData | undefined =>
    color ? { s: toGridBorderStyle(style), cl: { rgb: color } } : undefined;
  const outer = edge(table.wholeTableBorderColor ?? table.borderColor, table.wholeTableBorderStyle);
  const between = edge(table.innerHorizontalBorderColor, table.innerHorizontalBorderStyle);
  const beside = edge(table.innerVerticalBorderColor, table.innerVerticalBorderStyle);
  const isFirstTotal = isTotal && row === range.endRow - (table.totalsRowCount ?? 0) + 1;
  const isLastHeader = isHeader && row === range.startRow + table.headerRowCount - 1;
  const top = isFirstTotal
    ? (edge(table.totalRowBorderColor, table.totalRowBorderStyle) ?? between)
    : row === range.startRow
      ? outer
      : between;
  const bottom = isLastHeader
    ? (edge(table.headerBottomBorderColor, table.headerBottomBorderStyle) ?? between)
    : row === range.endRow
      ? outer
      : between;
  const left = column === range.startColumn ? outer : beside;
  const right = column === range.endColumn ? outer : beside;
  return { ...(top && { t: top }), ...(bottom && { b: bottom }), ...(left && { l: left }), ...(right && { r: right }) };
}

/**
 * A cell's format with that of its table, which only replaces what is the same as in the workbook's default format.
 * Files can't tell whether somebody chose the default on purpose.
 */
export function withTableLook(look: IStyleData, own: IStyleData, defaultColor = "#000000"): IStyleData {
  const { bg, cl, bl, bd } = look;
  const edges = Object.entries(own.bd ?? {}).filter(([, edge]) => edge);
  return {
    ...own,
    ...(bg && !own.bg?.rgb && { bg }),
    ...(cl && (own.cl?.rgb ?? defaultColor).toLowerCase() === defaultColor.toLowerCase() && { cl }),
    ...(bl && { bl }),
    ...(bd && { bd: { ...bd, ...Object.fromEntries(edges) } }),
  };
}
