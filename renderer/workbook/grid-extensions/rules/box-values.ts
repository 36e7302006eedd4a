import { CellValueType, DataValidationType, ICommandService, type IRange } from "@univerjs/core";
import { type ISetRangeValuesCommandParams, SetRangeValuesCommand } from "@univerjs/sheets";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { isRecord } from "../../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/**
 * Enters TRUE for a ticked checkbox, as files require. The grid would enter 1, which other programs show as a number.
 */
export function enterBooleansInCheckboxes({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const rules = injector.get(SheetDataValidationModel);
  const entering = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetRangeValuesCommand.id || !isRecord(params)) return;
    const entry = params as Partial<ISetRangeValuesCommandParams>;
    const { value, range } = entry;
    const workbook = api.getActiveWorkbook();
    const cell: IRange | undefined = range ?? workbook?.getActiveCell()?.getRange();
    if (!isRecord(value) || !["0", "1"].includes(String(value.v)) || !workbook || !cell) return;
    const { unitId = workbook.getId(), subUnitId = workbook.getActiveSheet().getSheetId() } = entry;
    if (
      rules.getRuleByLocation(unitId, subUnitId, cell.startRow, cell.startColumn)?.type === DataValidationType.CHECKBOX
    )
      entry.value = { ...value, v: Number(value.v), t: CellValueType.BOOLEAN };
  });
  return () => entering.dispose();
}
