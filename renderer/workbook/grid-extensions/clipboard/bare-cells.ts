import { ObjectMatrix, type Worksheet } from "@univerjs/core";
import type { IDiscreteRange } from "@univerjs/sheets";
import { type ICellDataWithSpanInfo, ISheetClipboardService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, hasContent, wrapMethod } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

interface CopiedFrom {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly range: IDiscreteRange;
}

interface PastedCells {
  readonly cellMatrix: ObjectMatrix<ICellDataWithSpanInfo> | null;
}

/** The private method by which the grid pastes cells. */
interface PasteOfCells {
  _pasteUSM(
    cells: PastedCells,
    target: { readonly unitId: string; readonly subUnitId: string; readonly pastedRange: IDiscreteRange },
    pasteType: string,
    from?: CopiedFrom,
  ): boolean;
}

function isBare(sheet: Worksheet, row = 0, column = 0): boolean {
  const cell = sheet.getCellRaw(row, column);
  return !cell?.s && !hasContent(cell) && !sheet.getRowStyle(row) && !sheet.getColumnStyle(column);
}

/**
 * Leaves out pasted cells that are empty and come to an empty place. The grid would give each of them a format, which
 * enlarges the used part of the sheet: copied rows reach to its last column.
 */
export function omitEmptyCells(runtime: GridRuntime): Disposer {
  const clipboard = runtime.univer.__getInjector().get(ISheetClipboardService) as unknown as PasteOfCells;
  return wrapMethod(clipboard, "_pasteUSM", (paste) => (cells, target, pasteType, from) => {
    const source = from && worksheetAt(runtime, from.unitId, from.subUnitId);
    const sheet = worksheetAt(runtime, target.unitId, target.subUnitId);
    if (!from || !source || !sheet || !cells.cellMatrix) return paste(cells, target, pasteType, from);
    const { rows, cols } = from.range;
    const { pastedRange } = target;
    const cellMatrix = new ObjectMatrix<ICellDataWithSpanInfo>();
    cells.cellMatrix.forValue((down, across, cell) => {
      const isEmpty =
        isBare(source, rows[down % rows.length], cols[across % cols.length]) &&
        isBare(sheet, pastedRange.rows[down], pastedRange.cols[across]);
      // Merged cells may be empty.
      if (!isEmpty || cell.rowSpan || cell.colSpan) cellMatrix.setValue(down, across, cell);
    });
    return paste({ ...cells, cellMatrix }, target, pasteType, from);
  });
}
