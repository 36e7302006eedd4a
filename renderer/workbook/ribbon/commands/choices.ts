/** What a cell offers to choose from: the list of its rule, or the filter of the column that it heads. */
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { activeCellOf, type CommandHandlers, onSelection } from "../../view/index.ts";

export const CHOICE_COMMANDS: CommandHandlers = {
  "choices-open": onSelection((target) => {
    const { runtime, api, workbook, sheet } = target;
    const cell = activeCellOf(target);
    const [row, column] = [cell.getRow(), cell.getColumn()];
    const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    const filter = sheet.getFilter()?.getRange().getRange();
    if (filter?.startRow === row && column >= filter.startColumn && column <= filter.endColumn)
      return api.executeCommand("sheet.operation.open-filter-panel", { ...place, col: column });
    const rules = runtime.univer.__getInjector().get(SheetDataValidationModel);
    if (rules.getRuleByLocation(place.unitId, place.subUnitId, row, column))
      return api.executeCommand("sheet.operation.show-data-validation-dropdown", { ...place, row, column });
  }),
};
