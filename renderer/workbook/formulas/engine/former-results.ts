/**
 * Formulas that move with their rows are written anew, and the engine empties them until they are computed. Whoever looks or
 * saves in the meantime would miss their results, so they keep the former ones.
 */
import { ICommandService, IUniverInstanceService, ObjectMatrix, type Workbook } from "@univerjs/core";
import { type ISetRangeValuesMutationParams, SetRangeValuesMutation } from "@univerjs/sheets";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

export function installFormerResults({ univer }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const units = injector.get(IUniverInstanceService);
  const listener = injector.get(ICommandService).beforeCommandExecuted(({ id, params }, options) => {
    if (id !== SetRangeValuesMutation.id || !options?.fromFormula || options.applyFormulaCalculationResult) return;
    const { unitId, subUnitId, cellValue = {} } = params as ISetRangeValuesMutationParams;
    const cells = units.getUnit<Workbook>(unitId)?.getSheetBySheetId(subUnitId)?.getCellMatrix();
    new ObjectMatrix(cellValue).forValue((row, column, cell) => {
      const before = cells?.getValue(row, column);
      if (!cell || cell.v !== null || !(before?.f || before?.si)) return;
      delete cell.v;
      delete cell.t;
    });
  });
  return () => listener.dispose();
}
