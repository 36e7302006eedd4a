/** A sheet's XML stays bytes. One pass notes where its rows lie; their cells are decoded when they are asked for. */
import { firstIndex } from "../../../shared/index.ts";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../shared/workbook/index.ts";
import { TagCursor } from "./byte-scan.ts";
import { WorkbookError } from "./errors.ts";
import type { XmlBytes } from "./xml-bytes.ts";

export interface RowSpan {
  readonly row: number;
  /** The range from the `<` of the start tag to the end of the row. */
  readonly start: number;
  readonly end: number;
  readonly hasFormula: boolean;
}

export interface SheetXml {
  readonly bytes: XmlBytes;
  /** The prefix of the root element with its colon, such as "x:", or an empty text. */
  readonly prefix: string;
  /** The whole `sheetData` element; an empty span at the end for a sheet without one, such as a chart sheet. */
  readonly dataStart: number;
  readonly dataEnd: number;
  /** Ascending. Rows and cells without `r` follow the one before them. */
  readonly rows: readonly RowSpan[];
  readonly extent: SheetExtent;
}

/** Counted from the cells themselves: the stated dimension is often wrong. */
interface SheetExtent {
  lastColumn: number;
  storedCells: number;
  valueCells: number;
  /** The box of the cells that have a value or a formula. */
  top: number;
  bottom: number;
  left: number;
  right: number;
}

export function indexSheet(path: string, bytes: XmlBytes): SheetXml {
  const tag = new TagCursor(bytes, 0, bytes.length);
  const extent = {
    lastColumn: -1,
    storedCells: 0,
    valueCells: 0,
    top: FORMULA_MAX_ROW,
    bottom: -1,
    left: FORMULA_MAX_COLUMN,
    right: -1,
  };
  const rows: RowSpan[] = [];
  while (tag.next() && !tag.is("sheetData"));
  if (!tag.is("sheetData")) return { bytes, prefix: "", dataStart: bytes.length, dataEnd: bytes.length, rows, extent };
  const { prefix, start: dataStart } = tag;
  const damaged = (problem: string) => new WorkbookError("XLSX_DAMAGED", `${path} is damaged: ${problem}.`);
  let inOrder = true;
  for (let open = !tag.empty, before = -1; open; ) {
    if (!tag.next()) throw damaged("its cells break off");
    if (tag.closing) open = !tag.is("sheetData");
    else if (tag.is("row")) {
      const stated = tag.count("r");
      const row = stated > 0 ? stated - 1 : before + 1;
      const span = row <= FORMULA_MAX_ROW && scanRow(tag, row, extent);
      if (!span || extent.lastColumn > FORMULA_MAX_COLUMN)
        throw damaged(`row ${row + 1} breaks off or leaves the grid`);
      rows.push(span);
      inOrder &&= row >= before;
      before = row;
    }
  }
  if (!inOrder) rows.sort((a, b) => a.row - b.row);
  return { bytes, prefix, dataStart, dataEnd: tag.end, rows, extent };
}

function scanRow(tag: TagCursor, row: number, extent: SheetExtent): RowSpan | undefined {
  const { start } = tag;
  let hasFormula = false;
  let column = -1;
  let stored = false;
  let valued = false;
  for (let open = !tag.empty; open; ) {
    if (!tag.next()) return undefined;
    if (tag.closing) open = !tag.is("row");
    else if (tag.is("c")) {
      const stated = tag.column();
      column = stated < 0 ? column + 1 : stated;
      if (column > extent.lastColumn) extent.lastColumn = column;
      valued = false;
      stored = tag.count("s") > 0;
      if (stored) extent.storedCells++;
    } else {
      const isFormula = tag.is("f");
      hasFormula ||= isFormula;
      if (valued || !(isFormula || (!tag.empty && (tag.is("v") || tag.is("is"))))) continue;
      valued = true;
      if (!stored) extent.storedCells++;
      extent.valueCells++;
      if (row < extent.top) extent.top = row;
      if (row > extent.bottom) extent.bottom = row;
      if (column < extent.left) extent.left = column;
      if (column > extent.right) extent.right = column;
    }
  }
  return { row, start, end: tag.end, hasFormula };
}

/** The position in `rows` of the first row at or below `row`. */
export function rowPosition({ rows }: Pick<SheetXml, "rows">, row: number): number {
  return firstIndex(rows.length, (index) => (rows[index]?.row ?? row) >= row);
}

/** The sheet without its cells. */
export function frameOf({ bytes, dataStart, dataEnd }: SheetXml): string {
  return bytes.toString("utf8", 0, dataStart) + bytes.toString("utf8", dataEnd);
}
