/** Shows or hides the row and column headings of a sheet. */
import { BooleanNumber } from "@univerjs/core";
import { IRenderManagerService } from "@univerjs/engine-render";
import { SetWorksheetActiveOperation } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { SheetSkeletonManagerService } from "@univerjs/sheets-ui";
import { applyMutation, targetOf } from "./mutations.ts";
import type { GridRuntime } from "./runtime.ts";

export function showsHeadings(sheet: FWorksheet): boolean {
  return sheet.getSheet().getConfig().rowHeader.hidden !== BooleanNumber.TRUE;
}

export function showHeadings(runtime: GridRuntime, sheet: FWorksheet, shown: boolean): void {
  const { rowHeader, columnHeader } = sheet.getSheet().getConfig();
  const hidden = shown ? BooleanNumber.FALSE : BooleanNumber.TRUE;
  if (rowHeader.hidden === hidden && columnHeader.hidden === hidden) return;
  rowHeader.hidden = hidden;
  columnHeader.hidden = hidden;
  const workbook = sheet.getWorkbook();
  const sheetId = sheet.getSheetId();
  const render = runtime.univer.__getInjector().get(IRenderManagerService).getRenderById(workbook.getUnitId());
  render?.with(SheetSkeletonManagerService).makeDirty({ sheetId });
  // For another sheet, the grid updates the layout when that is shown.
  if (workbook.getActiveSheet(true)?.getSheetId() === sheetId)
    applyMutation(runtime, SetWorksheetActiveOperation.id, targetOf(sheet));
}
