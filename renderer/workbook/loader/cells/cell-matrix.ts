/** Converts the file's cells to those of the grid, for a window: an area that is loaded at once. */
import { CellValueType, type ICellData, type IStyleData } from "@univerjs/core";
import {
  areaContains,
  type CellArea,
  type CellStyle,
  type WorkbookCellRecord,
} from "../../../../shared/workbook/index.ts";
import { readsOtherWorkbooks } from "../../../../xlsx-runtime/formulas/index.ts";
import { FIXED_ARRAY } from "../../formulas/index.ts";
import { gridValue } from "../../grid/index.ts";
import { toGridStyle } from "../../journal/index.ts";
import { coveringStyleIdOf, styleIdOf } from "../style-ids.ts";
import { buildRichCell } from "./rich-cell.ts";

/** Cells by row and column. */
export type CellMatrix = Record<number, Record<number, ICellData>>;

interface MatrixSource {
  readonly cells: readonly WorkbookCellRecord[];
  readonly styles: readonly CellStyle[];
  /** Whether formulas are loaded into the grid. Otherwise, cells only have their results. */
  readonly formulaMode: boolean;
  /** Whether the file asks programs to recompute it when it is opened. */
  readonly calculateOnLoad?: boolean | undefined;
  /**
   * Whether the row or column has another format than the cell, so that the cell's format must override it completely.
   */
  readonly hasOtherBeneath?: (row: number, column: number, styleIndex: number) => boolean;
  /** Whether a cell keeps its present content. */
  readonly isKept?: (row: number, column: number) => boolean;
}

export function buildCellMatrix(window: CellArea, source: MatrixSource): CellMatrix {
  const { cells, styles, formulaMode, isKept = () => false, hasOtherBeneath } = source;
  const awaitsResults = formulaMode && source.calculateOnLoad === true;
  const matrix: CellMatrix = {};
  const lineOf = (row: number) => {
    const line = matrix[row] ?? {};
    matrix[row] = line;
    return line;
  };
  // Cells are sorted by rows, so the current row is remembered. Looking it up for each cell would take most of the
  // time.
  let lastRow = -1;
  let line: CellMatrix[number] = {};
  for (const cell of cells) {
    const { row, column, styleIndex } = cell;
    if (!areaContains(window, row, column) || isKept(row, column)) continue;
    if (row !== lastRow) line = lineOf(row);
    lastRow = row;
    const shown = gridCell(awaitsResults ? withoutStandIn(cell) : cell, styles, formulaMode);
    const covers = hasOtherBeneath?.(row, column, styleIndex ?? 0);
    line[column] = covers ? { ...shown, s: coveringStyleIdOf(styleIndex ?? 0) } : shown;
  }
  return matrix;
}

function gridStyleOf(styles: readonly CellStyle[], index: number | undefined): IStyleData {
  const style = index === undefined ? undefined : styles[index];
  return style ? toGridStyle(style) : {};
}

/**
 * Removes results of 0 until the grid has computed them. Some programs write 0 for every formula, and expect the file
 * to be recomputed when it is opened. Such zeros can't be distinguished from real ones.
 */
function withoutStandIn(cell: WorkbookCellRecord): WorkbookCellRecord {
  const { value, formula, isFixedArray } = cell;
  const isStandIn = value === 0 && formula !== undefined && !isFixedArray && !readsOtherWorkbooks(formula);
  return isStandIn ? { ...cell, value: null } : cell;
}

export function gridCell(cell: WorkbookCellRecord, styles: readonly CellStyle[], formulaMode: boolean): ICellData {
  const { value, formula, arrayRef, isFixedArray, styleIndex, rich } = cell;
  if (styleIndex === undefined && !formula && !rich) return gridValue(value);
  const style = styleIndex === undefined ? {} : { s: styleIdOf(styleIndex) };
  if (rich && !formula) {
    const text = rich.map((run) => run.text).join("");
    return {
      ...style,
      v: text,
      t: CellValueType.STRING,
      p: buildRichCell(text, rich, gridStyleOf(styles, styleIndex)),
    };
  }
  return {
    ...style,
    ...gridValue(value),
    ...(formulaMode && formula && { f: formula, ...(arrayRef && { ref: arrayRef }), ...(isFixedArray && FIXED_ARRAY) }),
  };
}
