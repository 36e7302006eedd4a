/** Writes a window of the file into its sheet, without changing edited cells or the view. */
import type { ICellData } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaContains,
  type CellArea,
  type WorkbookCellRecord,
  type WorkbookRowRecord,
  type WorksheetMetadata,
} from "../../../shared/workbook/index.ts";
import { type GridRuntime, gridValue, whileWritingFile } from "../grid/index.ts";
import { type CellKey, placeOfKey } from "../journal/index.ts";
import { type ComputedCell, hostResults, type LazyWorkbook } from "../view/index.ts";
import { buildCellMatrix, type CellMatrix } from "./cells/cell-matrix.ts";
import { linesBeneath } from "./cells/row-metadata.ts";
import { addSessionEdits, editedCells } from "./cells/session-edits.ts";
import { clearCells, writeCells } from "./cells/write-cells.ts";

interface WindowWrite {
  readonly window: CellArea;
  readonly cells: readonly WorkbookCellRecord[];
  readonly rows: readonly WorkbookRowRecord[];
  readonly metadata: Pick<WorksheetMetadata, "freeze">;
  /** The previous window, which is removed. Frozen rows and columns stay. */
  readonly cleared?: CellArea;
}

export function writeWindow(runtime: GridRuntime, lazy: LazyWorkbook, sheet: FWorksheet, write: WindowWrite): void {
  const { window, cells, rows, metadata, cleared } = write;
  const sheetId = sheet.getSheetId();
  // Edited cells always stay in the grid, since an undo needs them.
  const isEdited = editedCells(lazy.editJournal, sheetId);
  whileWritingFile(() => {
    const columns = sheet.getSheet().getColumnManager();
    const gone = cleared && belowFrozenPanes(cleared, metadata.freeze);
    if (gone) clearCells(sheet, gone, isEdited);
    const matrix = buildCellMatrix(window, {
      cells,
      styles: lazy.file.styles,
      formulaMode: lazy.formulaMode,
      calculateOnLoad: lazy.file.calculateOnLoad,
      isKept: isEdited,
      hasOtherBeneath: linesBeneath(rows, (column) => columns.getColumnStyle(column)),
    });
    addComputedCells(matrix, hostResults(lazy, sheetId), [window, ...(cleared ? [cleared] : [])]);
    addSessionEdits(matrix, lazy.editJournal, sheet, window);
    writeCells(runtime, sheet, window, matrix, lazy.loadedRanges.get(sheetId));
  });
}

function belowFrozenPanes(area: CellArea, freeze: WorksheetMetadata["freeze"]): CellArea | undefined {
  const below = {
    ...area,
    startRow: Math.max(area.startRow, freeze?.frozenRows ?? 0),
    startColumn: Math.max(area.startColumn, freeze?.frozenColumns ?? 0),
  };
  return below.startRow <= below.endRow && below.startColumn <= below.endColumn ? below : undefined;
}

/** Replaces the file's results by those that the host has computed since. */
function addComputedCells(
  matrix: CellMatrix,
  results: ReadonlyMap<CellKey, ComputedCell>,
  areas: readonly CellArea[],
): void {
  for (const [key, { formula, value }] of results) {
    const { row, column } = placeOfKey(key);
    if (!areas.some((area) => areaContains(area, row, column))) continue;
    const line = matrix[row] ?? {};
    matrix[row] = line;
    const { s } = line[column] ?? {};
    const cell: ICellData = { ...(s && { s }), ...(formula && { f: formula }), ...gridValue(value ?? null) };
    line[column] = cell;
  }
}
