import { FWorkbook } from "@univerjs/sheets/facade";

let isPatched = false;

/**
 * Adds the sheet to the selected range. After a fill, or after switching to a sheet, the grid returns the range
 * without it, and then refuses to select that range again.
 */
export function patchSelectedRange(): void {
  if (isPatched) return;
  isPatched = true;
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
