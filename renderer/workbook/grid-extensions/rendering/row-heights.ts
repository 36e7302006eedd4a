import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString, SpreadsheetSkeleton } from "@univerjs/engine-render";

/** The grid measures lines of Latin letters. Chinese ones reach beyond them, and rows of office programs are airier too. */
const ROOM = 1.2;
/** How much higher than an empty row a line may measure and still stay in it, as the usual font's does. */
const FITS = 1.1;

let isPatched = false;

/**
 * A row that fits its content is never lower than an empty one, and so does not shrink when something is typed. It also
 * has room for the letters of a title that is merged across columns, which the grid itself leaves out.
 */
export function patchRowHeights(): void {
  if (isPatched) return;
  isPatched = true;
  const skeletons = SpreadsheetSkeleton.prototype;
  const { calculateAutoHeightInRange: calculate, calculateAutoHeightForCell: heightOf } = skeletons;
  skeletons.calculateAutoHeightInRange = function (...args: Parameters<typeof calculate>) {
    const least = this.worksheet.getConfig().defaultRowHeight;
    return calculate.apply(this, args).map((info) => {
      const { autoHeight = 0 } = info;
      return { ...info, autoHeight: autoHeight <= FITS * least ? least : Math.round(ROOM * autoHeight) };
    });
  };
  skeletons.calculateAutoHeightForCell = function (row, column) {
    return isTitle(this, row, column) ? titleHeight(this, row, column) : heightOf.call(this, row, column);
  };
  const counts = Reflect.get(skeletons, "_hasUnMergedCellInRow") as (...args: number[]) => boolean;
  Reflect.set(
    skeletons,
    "_hasUnMergedCellInRow",
    function (this: SpreadsheetSkeleton, row: number, start: number, end: number) {
      return counts.call(this, row, start, end) || isTitle(this, row, start);
    },
  );
}

/** The first cell of a merge that stays in one row. */
function isTitle({ worksheet }: SpreadsheetSkeleton, row: number, column: number): boolean {
  const { isMergedMainCell, startRow, endRow } = worksheet.getCellInfoInMergeData(row, column);
  return isMergedMainCell && startRow === endRow;
}

function titleHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | undefined {
  const cell = worksheet.getCell(row, column);
  if (cell?.v === undefined || cell.v === null) return undefined;
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = FontCache.getMeasureText(
    "A",
    getFontStyleString(style).fontCache,
  );
  return (
    fontBoundingBoxAscent +
    fontBoundingBoxDescent +
    (style.pd?.t ?? DEFAULT_PADDING_DATA.t) +
    (style.pd?.b ?? DEFAULT_PADDING_DATA.b)
  );
}
