/** Whole columns, as functions get them that go through all their cells. */
import { BaseReferenceObject } from "@univerjs/engine-formula";
import { countUsedRows } from "./used-rows.ts";

/** As long as a new sheet, so that the columns of small sheets fit together. */
const MIN_ROWS = 1000;
const ROW_STEP = 100;

const shortened = new WeakSet<object>();

/** The engine reads them down to the sheet's last row, and a sheet gets longer by who only looks around there. */
export function shortenWholeColumns(): void {
  const { prototype } = BaseReferenceObject;
  if (shortened.has(prototype)) return;
  shortened.add(prototype);
  const own = prototype.toArrayValueObject;
  prototype.toArrayValueObject = function (useCache) {
    const range = this.getRangeData();
    const sheet = this.getCurrentActiveSheetData();
    if (!sheet || !this.isColumn()) return own.call(this, useCache);
    const used = countUsedRows(sheet.cellData, sheet.rowCount);
    const rows = Math.min(sheet.rowCount, Math.max(MIN_ROWS, Math.ceil(used / ROW_STEP) * ROW_STEP + ROW_STEP));
    const { x, y } = this.getRefOffset();
    this.setRangeData({ ...range, startRow: 0, endRow: rows - 1 });
    this.setRefOffset(x, 0);
    try {
      return own.call(this, useCache);
    } finally {
      this.setRangeData(range);
      this.setRefOffset(x, y);
    }
  };
}
