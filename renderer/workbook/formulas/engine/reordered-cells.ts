/** Which cells changed when rows were sorted. The engine lists them one by one, which takes seconds for a long list. */
import { type ICommandInfo, type IRange, ObjectMatrix } from "@univerjs/core";
import { FormulaDataModel, IActiveDirtyManagerService } from "@univerjs/engine-formula";
import { type IReorderRangeMutationParams, ReorderRangeMutation } from "@univerjs/sheets";
import { areasTouch } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

export function installReorderedCells({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const formulas = injector.get(FormulaDataModel);

  function getDirtyData({ params }: ICommandInfo) {
    const { unitId, subUnitId: sheetId, range } = params as IReorderRangeMutationParams;
    // A formula with results in several cells stands in the first of them.
    const spilled: IRange[] = [];
    new ObjectMatrix(formulas.getArrayFormulaRange()[unitId]?.[sheetId] ?? {}).forValue((_row, _column, area) => {
      const { startRow, startColumn } = area;
      if (areasTouch(area, range)) spilled.push({ startRow, startColumn, endRow: startRow, endColumn: startColumn });
    });
    return {
      dirtyRanges: [range, ...spilled].map((area) => ({ unitId, sheetId, range: area })),
      clearDependencyTreeCache: { [unitId]: { [sheetId]: "1" } },
    };
  }

  return wrapMethod(
    injector.get(IActiveDirtyManagerService),
    "get",
    (get) => (id) => (id === ReorderRangeMutation.id ? { commandId: id, getDirtyData } : get(id)),
  );
}
