import { type ICellData, ICommandService, type IObjectMatrixPrimitiveType, type IRange } from "@univerjs/core";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand, SheetsSelectionsService } from "@univerjs/sheets";
import { IEditorBridgeService } from "@univerjs/sheets-ui";
import { KeyCode, MetaKeys } from "@univerjs/ui";
import { offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { filteredOutRows } from "../clipboard/filtered-rows.ts";
import { worksheetAt } from "../worksheet-at.ts";

const FILLING_KEYS: readonly unknown[] = [MetaKeys.CTRL_COMMAND, MetaKeys.MAC_CTRL].map((key) => key | KeyCode.ENTER);

/**
 * Ctrl+Enter enters the typed text into all selected cells, except in rows that a filter hides. The grid would fill
 * only the last selected area, without adjusting formulas, and also copy the format of the edited cell.
 */
export function installSelectionFill(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetRangeValuesCommand.id || !params) return;
    const entry = params as ISetRangeValuesCommandParams;
    const editor = injector.get(IEditorBridgeService);
    const typed = editor.getEditLocation();
    // Only edits that people type have an id for their undo step.
    if (!typed || entry.redoUndoId === undefined || !FILLING_KEYS.includes(editor.isVisible().keycode)) return;
    const areas = injector
      .get(SheetsSelectionsService)
      .getCurrentSelections()
      .map(({ range }) => range);
    if (areas.every(isOneCell) && areas.length < 2) return;
    const hidden = areas.flatMap((area) => filteredOutRows(runtime, typed.unitId, typed.sheetId, area));
    const sheet = worksheetAt(runtime, typed.unitId, typed.sheetId);
    const formatOf = (row: number, column: number) => sheet?.getComposedCellStyle(row, column).n?.pattern ?? "General";
    entry.value = spread(entry.value as ICellData, typed, areas, new Set(hidden), formatOf);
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
  formatOf: (row: number, column: number) => string,
): IObjectMatrixPrimitiveType<ICellData> {
  const { s, ...content } = cell;
  // A number format that came from the typed text, as with a percentage or date, is also given to cells without one.
  const format = typeof s === "object" ? s?.n : undefined;
  const written = format?.pattern !== formatOf(typed.row, typed.column) ? format : undefined;
  const cellAt = (row: number, column: number): ICellData => {
    if (row === typed.row && column === typed.column) return cell;
    const f = cell.f && offsetFormula(cell.f, row - typed.row, column - typed.column);
    return {
      ...content,
      ...(f && { f }),
      ...(written && formatOf(row, column) === "General" && { s: { n: written } }),
    };
  };
  const filled: IObjectMatrixPrimitiveType<ICellData> = {};
  for (const { startRow, endRow, startColumn, endColumn } of areas)
    for (let row = startRow; row <= endRow; row += 1) {
      if (hidden.has(row)) continue;
      const cells = { ...filled[row] };
      for (let column = startColumn; column <= endColumn; column += 1) cells[column] = cellAt(row, column);
      filled[row] = cells;
    }
  return filled;
}
