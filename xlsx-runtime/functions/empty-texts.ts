import type { ICellData, Nullable } from "@univerjs/core";
import { BaseReferenceObject } from "@univerjs/engine-formula";
import { getOrCreate } from "../../shared/index.ts";

const marked = new WeakMap<ICellData, ICellData>();

/**
 * The cell of a formula that has just been computed. It has no formula beside it before the grid gets it, and without one the
 * engine would take the text "" for an empty cell.
 */
export const asComputed = (cell: Nullable<ICellData>): Nullable<ICellData> =>
  cell?.v === "" && !cell.f ? getOrCreate(marked, cell, () => ({ ...cell, f: "=" })) : cell;

let isTaught = false;

export function keepEmptyTexts(): void {
  if (isTaught) return;
  isTaught = true;
  const { prototype } = BaseReferenceObject;
  const { getCellData } = prototype;
  prototype.getCellData = function (row, column) {
    const cell = getCellData.call(this, row, column);
    if (cell?.v !== "") return cell;
    // A cell of the sheet says itself what it is.
    return cell === this.getCurrentActiveSheetData()?.cellData.getValue(row, column) ? cell : asComputed(cell);
  };
}
