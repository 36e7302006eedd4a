import { type ICellData, ICommandService, type IObjectMatrixPrimitiveType, type IRange } from "@univerjs/core";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand, SheetsSelectionsService } from "@univerjs/sheets";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/**
 * Ctrl+Enter puts what was typed into all selected cells. The grid would fill the last selected area only, and with the
 * very same formula.
 */
export function installSelectionFill({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetRangeValuesCommand.id || !params) return;
    const entry = params as ISetRangeValuesCommandParams;
    const typed = injector.get(IEditorBridgeService).getEditLocation();
    // Only what is typed into a cell comes with a name for its step.
    if (!typed || entry.redoUndoId === undefined || !entry.range || isOneCell(entry.range)) return;
    const areas = injector.get(SheetsSelectionsService).getCurrentSelections();
    const cell = entry.value as ICellData;
    entry.value = spread(cell, typed, areas.length > 0 ? areas.map(({ range }) => range) : [entry.range]);
  });
  return () => hook.dispose();
}

const isOneCell = ({ startRow, endRow, startColumn, endColumn }: IRange) =>
  startRow === endRow && startColumn === endColumn;

export function spread(
  cell: ICellData,
  typed: { readonly row: number; readonly column: number },
  areas: readonly IRange[],
): IObjectMatrixPrimitiveType<ICellData> {
  const filled: IObjectMatrixPrimitiveType<ICellData> = {};
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let row = startRow; row <= endRow; row += 1) {
      const cells = { ...filled[row] };
      for (let column = startColumn; column <= endColumn; column += 1)
        cells[column] = cell.f ? { ...cell, f: offsetFormula(cell.f, row - typed.row, column - typed.column) } : cell;
      filled[row] = cells;
    }
  return filled;
}
