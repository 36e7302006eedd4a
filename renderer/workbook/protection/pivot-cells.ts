/**
 * Protects the cells of pivot tables. Typed contents would be lost with the next refresh, but formats can be changed.
 */
import {
  AddWorksheetMergeMutation,
  type IAddWorksheetMergeMutationParams,
  type IInsertRowMutationParams,
  type IMoveRangeMutationParams,
  type IMoveRowsMutationParams,
  InsertColMutation,
  InsertRowMutation,
  type IReorderRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveColsMutation,
  MoveRangeMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { areaAddress, areaContains, areasTouch, type CellArea } from "../../../shared/workbook/index.ts";
import { isContent } from "../formulas/index.ts";
import { LINE_MOVES, placesOf, type RowsChange } from "../grid/index.ts";
import { cellsOfMatrix } from "../journal/index.ts";
import { type LazyWorkbook, pivotAreas, pivotCells, touchesPivot } from "../view/index.ts";

/** Why an agent can't change the cells of a sheet's pivot tables. */
export function pivotObjection(state: LazyWorkbook, sheetId: string): string {
  const places = pivotAreas(state, sheetId).map(areaAddress).join(", ");
  return `This would change the PivotTable at ${places}, which is computed from its source and written anew at each refresh. Change its source and use refresh_pivot, or use cells outside it.`;
}

export function writesIntoPivot(state: LazyWorkbook, id: string, params: object): boolean {
  if (state.flags.runsCommand) return false;
  if (id === MoveRangeMutation.id) {
    const { from, to, fromRange, toRange } = params as IMoveRangeMutationParams;
    return touchesPivot(state, from.subUnitId, fromRange) || touchesPivot(state, to.subUnitId, toRange);
  }
  if (id !== SetRangeValuesMutation.id) return false;
  const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
  const pivots = pivotCells(state, subUnitId);
  if (pivots.length === 0) return false;
  for (const [row, column, data] of cellsOfMatrix(cellValue)) {
    if (isContent(data) && pivots.some((pivot) => areaContains(pivot, row, column))) return true;
  }
  return false;
}

/** Whether inserting, removing, moving, merging or sorting cells would break a pivot table. */
export function breaksPivot(state: LazyWorkbook, id: string, params: object): boolean {
  if (state.flags.runsCommand || !RESHAPING.has(id)) return false;
  const { subUnitId } = params as { readonly subUnitId: string };
  return pivotAreas(state, subUnitId).some((pivot) => isBroken(pivot, id, params));
}

export const RESHAPING: ReadonlySet<string> = new Set([
  ...LINE_MOVES,
  ReorderRangeMutation.id,
  AddWorksheetMergeMutation.id,
]);

/** Whether such a change would break a pivot table, or another area whose cells belong together. */
export function isBroken(pivot: CellArea, id: string, params: object): boolean {
  const rows = [pivot.startRow, pivot.endRow] as const;
  const columns = [pivot.startColumn, pivot.endColumn] as const;
  /** Whether a row or column would be inserted within the area. */
  const isWithin = ([first, last]: readonly [number, number], at: number) => at > first && at <= last;
  const takesPart = ([first, last]: readonly [number, number], from: number, to: number) =>
    from <= last && to >= first && !(from <= first && to >= last);
  const { range, ranges = [range] } = params as IInsertRowMutationParams & RowsChange;
  switch (id) {
    case InsertRowMutation.id:
      return placesOf({ range, ranges }).some((row) => isWithin(rows, row));
    case InsertColMutation.id:
      return isWithin(columns, range.startColumn);
    case RemoveRowMutation.id:
      return ranges.some(({ startRow, endRow }) => takesPart(rows, startRow, endRow));
    case RemoveColMutation.id:
      return takesPart(columns, range.startColumn, range.endColumn);
    case MoveRowsMutation.id:
    case MoveColsMutation.id: {
      const { sourceRange: from, targetRange: to } = params as IMoveRowsMutationParams;
      return id === MoveRowsMutation.id
        ? takesPart(rows, from.startRow, from.endRow) || isWithin(rows, to.startRow)
        : takesPart(columns, from.startColumn, from.endColumn) || isWithin(columns, to.startColumn);
    }
    case ReorderRangeMutation.id:
      return areasTouch(pivot, (params as IReorderRangeMutationParams).range);
    default:
      return (params as IAddWorksheetMergeMutationParams).ranges.some((merged) => areasTouch(pivot, merged));
  }
}
