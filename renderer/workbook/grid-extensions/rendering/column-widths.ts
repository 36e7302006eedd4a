import type { IRange } from "@univerjs/core";
import { SpreadsheetSkeleton } from "@univerjs/engine-render";

let isPatched = false;

/** A column that fits its content may become narrower too, and leaves out a title that is merged across columns. */
export function patchColumnWidths(): void {
  if (isPatched) return;
  isPatched = true;
  const skeletons = SpreadsheetSkeleton.prototype;
  const { _getMeasuredWidthByCell: measure } = skeletons;
  skeletons._getMeasuredWidthByCell = function (...args: Parameters<typeof measure>) {
    const [, row, column] = args;
    const { isMerged, isMergedMainCell, startColumn, endColumn } = this.worksheet.getCellInfoInMergeData(row, column);
    return (isMerged || isMergedMainCell) && endColumn > startColumn ? 0 : measure.apply(this, args);
  };
  const widthOf = Reflect.get(skeletons, "_calculateColWidth") as (this: SpreadsheetSkeleton, column: number) => number;
  skeletons.calculateAutoWidthInRange = function (ranges: IRange[]) {
    const columns = new Set<number>();
    for (const { startColumn, endColumn } of ranges)
      for (let column = startColumn; column <= endColumn; column++)
        if (this.worksheet.getColVisible(column)) columns.add(column);
    return [...columns].map((col) => ({ col, width: widthOf.call(this, col) }));
  };
}
