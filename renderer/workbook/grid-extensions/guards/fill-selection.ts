import { type ICellData, ICommandService, type IObjectMatrixPrimitiveType, type IRange } from "@univerjs/core";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand, SheetsSelectionsService } from "@univerjs/sheets";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { filteredOutRows } from "../clipboard/filtered-rows.ts";

/**
 * Ctrl+Enter puts what was typed into all selected cells. The grid would fill the last selected area only, and with the
 * very same formula. Rows that a filter hides keep what they have.
 */
export function installSelectionFill(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetRangeValuesCommand.id || !params) return;
    const entry = params as ISetRangeValuesCommandParams;
    const typed = injector.get(IEditorBridgeService).getEditLocation();
    // Only what is typed into a cell comes with a name for its step.
    if (!typed || entry.redoUndoId === undefined || !entry.range || isOneCell(entry.range)) return;
    const selected = injector.get(SheetsSelectionsService).getCurrentSelections();
    const areas = selected.length > 0 ? selected.map(({ range }) => range) : [entry.range];
    const hidden = areas.flatMap((area) => filteredOutRows(runtime, typed.unitId, typed.sheetId, area));
    entry.value = spread(entry.value as ICellData, typed, areas, new Set(hidden));
  });
  return () => hook.dispose();
}

const isOneCell = ({ startRow, endRow, startColumn, endColumn }: IRange) =>
  startRow === endRow && startColumn === endColumn;

function spread(
  cell: ICellData,
  typed: { readonly row: number; readonly column: number },
  areas: readonly IRange[],
  hidden: ReadonlySet<number>,
): IObjectMatrixPrimitiveType<ICellData> {
  const filled: IObjectMatrixPrimitiveType<ICellData> = {};
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let row = startRow; row <= endRow; row += 1) {
      if (hidden.has(row)) continue;
      const cells = { ...filled[row] };
      for (let column = startColumn; column <= endColumn; column += 1)
        cells[column] = cell.f ? { ...cell, f: offsetFormula(cell.f, row - typed.row, column - typed.column) } : cell;
      filled[row] = cells;
    }
  return filled;
}
