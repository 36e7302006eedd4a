/** A pivot table's cells are its own: what is typed there would be gone with the next refresh. Their formats are free. */
import {
  type IMoveRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { isRecord } from "../../../shared/index.ts";
import { areaContains } from "../../../shared/workbook/index.ts";
import { cellsOfMatrix } from "../journal/cells/merge-cell.ts";
import type { LazyWorkbook } from "../loader/lazy-workbook.ts";
import { pivotAreas, touchesPivot } from "../pivots/file-pivots.ts";

const CONTENTS = ["v", "f", "si", "p"];

export function writesIntoPivot(state: LazyWorkbook, id: string, params: object): boolean {
  if (state.flags.runsCommand) return false;
  if (id === MoveRangeMutation.id) {
    const { from, to, fromRange, toRange } = params as IMoveRangeMutationParams;
    return touchesPivot(state, from.subUnitId, fromRange) || touchesPivot(state, to.subUnitId, toRange);
  }
  if (id !== SetRangeValuesMutation.id) return false;
  const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
  const pivots = pivotAreas(state, subUnitId);
  if (pivots.length === 0) return false;
  for (const [row, column, data] of cellsOfMatrix(cellValue)) {
    const isContent = !isRecord(data) || CONTENTS.some((key) => key in data);
    if (isContent && pivots.some((pivot) => areaContains(pivot, row, column))) return true;
  }
  return false;
}
