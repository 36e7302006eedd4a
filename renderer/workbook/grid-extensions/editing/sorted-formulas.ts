import { type ICellData, type IMutationInfo, ObjectMatrix } from "@univerjs/core";
import {
  type IReorderRangeCommandParams,
  ReorderRangeCommand,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { cellsWithFormulas } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";
import { sharedFormulas } from "../many-cells/shared-formulas.ts";
import { afterSorting } from "../many-cells/sorted-formulas.ts";
import { worksheetAt } from "../worksheet-at.ts";

/**
 * Rewrites formulas after their rows were sorted. The grid would also shift their references to other sheets. It would
 * write all other cells of the list as well, with their old formats, so that the stripes of a table would move with its
 * records.
 */
export function writeSortedFormulas(runtime: GridRuntime): Disposer {
  function formulasOf({ unitId, subUnitId, range, order }: IReorderRangeCommandParams) {
    const sheet = worksheetAt(runtime, unitId, subUnitId);
    if (!sheet) return { redos: [], undos: [] };
    const shared = sharedFormulas(runtime, sheet);
    const places = new Map(Object.entries(order).map(([to, from]) => [from, Number(to)]));
    const [before, after] = [new ObjectMatrix<ICellData>(), new ObjectMatrix<ICellData>()];
    cellsWithFormulas(runtime, sheet).forValue((from, column, { f = null, si = null, v, t }) => {
      const written = f ? ([f, from, column] as const) : si ? shared(si) : undefined;
      const isSorted = areaContains(range, from, column);
      // Cells outside the list may share a formula whose text is in the list. They would read it relative to its new
      // place.
      if (!written || !(isSorted || areaContains(range, written[1], written[2]))) return;
      const to = isSorted ? (places.get(from) ?? from) : from;
      before.setValue(from, column, { f, si, v, t });
      after.setValue(to, column, { f: afterSorting(written, column, from, to), si: null, v, t });
    });
    const write = (matrix: ObjectMatrix<ICellData>): IMutationInfo[] =>
      matrix.getLength() > 0
        ? [{ id: SetRangeValuesMutation.id, params: { unitId, subUnitId, cellValue: matrix.getMatrix() } }]
        : [];
    return { redos: write(after), undos: write(before) };
  }
  const withoutCells = (changes: readonly IMutationInfo[]) =>
    changes.filter(({ id }) => id !== SetRangeValuesMutation.id);
  return wrapMethod(
    runtime.univer.__getInjector().get(SheetInterceptorService),
    "onCommandExecute",
    (own) => (info) => {
      const changes = own(info);
      if (info.id !== ReorderRangeCommand.id) return changes;
      const { redos, undos } = formulasOf(info.params as IReorderRangeCommandParams);
      return {
        ...changes,
        redos: [...withoutCells(changes.redos), ...redos],
        undos: [...withoutCells(changes.undos), ...undos],
      };
    },
  );
}
