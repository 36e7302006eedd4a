/** Reads the cells of a workbook when they are needed, in blocks of complete rows. */
import { BooleanNumber, CellValueType, type ICellData, type IRowData, type ObjectMatrix } from "@univerjs/core";
import { getOrCreate } from "../../../shared/index.ts";
import {
  areaContains,
  areasTouch,
  type CellArea,
  type CellScalar,
  cellCountOf,
  cellKey,
  MAX_RANGE_CELLS,
  parseArea,
  type WorkbookFile,
  type WorkbookRangeRequest,
  type WorkbookRangeResult,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";
import { isResultMissing } from "../../file/portable.ts";
import { PartialCells } from "../../functions/index.ts";
import { filteredAreas, liesBelowHeadings } from "../filtered-areas.ts";
import type { Meaning } from "./references.ts";

/** What a calculation needs of an open workbook. */
export interface CalculatedWorkbook {
  readonly file: Omit<WorkbookFile, "sessionId" | "name" | "sha256" | "readOnly">;
  readRange(
    request: Pick<WorkbookRangeRequest, "sheetId" | "range">,
  ): Pick<WorkbookRangeResult, "cells" | "rows" | "autoFilter">;
}

export interface FormulaCell {
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
  readonly formula: string;
  /** The area of a formula with several results. In the file, the other cells only have values. */
  readonly filled?: CellArea;
  /** Whether the formula has no result, because it was just entered or comes from a program that doesn't calculate. */
  readonly isOpen?: true;
  /** The parsed formula, which is set by `References`. A separate map for all cells would be slow to free. */
  meaning?: Meaning;
}

interface Sheet {
  readonly metadata: WorksheetMetadata;
  readonly cells: ObjectMatrix<ICellData>;
  /** The hidden rows. SUBTOTAL leaves out those that are hidden by a filter. */
  readonly rowData: Record<number, Partial<IRowData>>;
  readonly filtered: Set<number>;
  readonly styles: Map<number, number>;
  readonly blocks: Map<number, FormulaCell[]>;
  readonly formulas: Map<number, FormulaCell>;
  /** The formulas with several results. */
  readonly arrays: FormulaCell[];
}

const FEW_CELLS = 64;
const IS_OPEN = { isOpen: true } as const;
const TYPES = { boolean: CellValueType.BOOLEAN, number: CellValueType.NUMBER, string: CellValueType.STRING };

export function cellOf(value: CellScalar, formula?: string): ICellData {
  const cell: ICellData = formula === undefined ? {} : { f: formula };
  if (value === null) return cell;
  cell.v = typeof value === "boolean" ? Number(value) : value;
  cell.t = TYPES[typeof value as keyof typeof TYPES];
  return cell;
}

export class LoadedCells {
  readonly sheets: ReadonlyMap<string, Sheet>;

  constructor(private readonly workbook: CalculatedWorkbook) {
    this.sheets = new Map(
      workbook.file.sheets.map((metadata) => [
        metadata.id,
        {
          metadata,
          cells: Object.assign(new PartialCells<ICellData>({}), { usedRows: metadata.rowCount }),
          rowData: {},
          filtered: new Set(),
          styles: new Map(),
          blocks: new Map(),
          formulas: new Map(),
          arrays: [],
        },
      ]),
    );
  }

  sheet(sheetId: string): Sheet {
    const sheet = this.sheets.get(sheetId);
    if (!sheet) throw new Error(`The workbook has no sheet ${sheetId}.`);
    return sheet;
  }

  /** Reads the blocks that an area touches, and returns the formulas of each. */
  read(sheetId: string, { startRow, endRow }: CellArea): readonly (readonly FormulaCell[])[] {
    const sheet = this.sheet(sheetId);
    const { rowCount, columnCount } = sheet.metadata;
    const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / columnCount));
    const lastRow = Math.min(endRow, rowCount - 1);
    const blocks: (readonly FormulaCell[])[] = [];
    for (let block = Math.floor(startRow / height); block * height <= lastRow; block++)
      blocks.push(getOrCreate(sheet.blocks, block, () => this.#read(sheet, block * height, height)));
    return blocks;
  }

  /** Returns the formulas in an area, after reading its cells. */
  load(sheetId: string, area: CellArea): FormulaCell[] {
    const sheet = this.sheet(sheetId);
    const blocks = this.read(sheetId, area);
    // Single cells, to which most formulas refer, are looked up directly. Other areas are searched in their blocks.
    const isSmall = cellCountOf(area) <= FEW_CELLS;
    const found: FormulaCell[] = [];
    if (!isSmall)
      for (const formulas of blocks)
        for (const cell of formulas) if (areaContains(area, cell.row, cell.column)) found.push(cell);
    for (const cell of sheet.arrays)
      if (cell.filled && areasTouch(cell.filled, area) && !areaContains(area, cell.row, cell.column)) found.push(cell);
    if (!isSmall || sheet.formulas.size === 0) return found;
    for (let row = area.startRow; row <= area.endRow; row++) {
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const cell = sheet.formulas.get(cellKey(row, column));
        if (cell) found.push(cell);
      }
    }
    return found;
  }

  #read(sheet: Sheet, startRow: number, height: number): FormulaCell[] {
    const { metadata, cells, styles, formulas, arrays } = sheet;
    const { id: sheetId, rowCount, columnCount } = metadata;
    const endRow = Math.min(startRow + height, rowCount) - 1;
    const range = { startRow, endRow, startColumn: 0, endColumn: columnCount - 1 };
    const found: FormulaCell[] = [];
    const read = this.workbook.readRange({ sheetId, range });
    const areas = filteredAreas(metadata, read.autoFilter);
    for (const { row, hidden } of read.rows) {
      if (!hidden) continue;
      sheet.rowData[row] = { hd: BooleanNumber.TRUE };
      if (areas.some((area) => liesBelowHeadings(area, row))) sheet.filtered.add(row);
    }
    for (const stored of read.cells) {
      const { row, column, value, formula, arrayRef, styleIndex } = stored;
      if (styleIndex) styles.set(cellKey(row, column), styleIndex);
      if (value !== null || formula !== undefined) cells.setValue(row, column, cellOf(value, formula));
      if (formula === undefined) continue;
      const filled = arrayRef === undefined ? undefined : parseArea(arrayRef);
      const cell: FormulaCell = {
        sheetId,
        row,
        column,
        formula,
        ...(filled && cellCountOf(filled) > 1 ? { filled } : undefined),
        ...(isResultMissing(stored, this.workbook.file) ? IS_OPEN : undefined),
      };
      formulas.set(cellKey(row, column), cell);
      found.push(cell);
      if (cell.filled) arrays.push(cell);
    }
    return found;
  }
}
