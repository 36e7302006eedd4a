import { FWorkbook } from "@univerjs/sheets/facade";

let isTaught = false;

/**
 * After a fill, or where people have only switched to a sheet, the framework gives the selected range without its sheet, and
 * then refuses to select it there again.
 */
export function teachSelectedRange(): void {
  if (isTaught) return;
  isTaught = true;
  const { getActiveRange } = FWorkbook.prototype;
  FWorkbook.prototype.getActiveRange = function (this: FWorkbook) {
    const range = getActiveRange.call(this);
    if (!range) return null;
    return this.getActiveSheet().getRange({
      ...range.getRange(),
      unitId: range.getUnitId(),
      sheetId: range.getSheetId(),
    });
  };
}
