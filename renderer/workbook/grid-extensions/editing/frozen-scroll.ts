import type { ICommandService, IRange, Workbook } from "@univerjs/core";
import { ScrollCommand, SheetsScrollRenderController } from "@univerjs/sheets-ui";

interface Scroller {
  readonly _context: { readonly unit: Workbook };
  readonly _commandService: ICommandService;
  readonly _sheetSkeletonManagerService: { getCurrentSkeleton(): Skeleton | undefined };
  _getViewportBounding(): IRange | undefined;
  _scrollToCell(row: number, column: number, forceTop?: boolean, forceLeft?: boolean): boolean;
  scrollToCell(row: number, column: number, duration?: number): boolean;
}

interface Skeleton {
  /** The positions at which the rows and columns end. */
  readonly rowHeightAccumulation: ArrayLike<number>;
  readonly columnWidthAccumulation: ArrayLike<number>;
}

/**
 * The scroll position at which a row or column comes right behind the frozen ones, in whole rows or columns and a
 * remainder.
 */
function scrolledTo(ends: ArrayLike<number>, line: number, firstFree: number, frozen: number) {
  const startOf = (at: number) => ends[at - 1] ?? 0;
  const distance = Math.max(0, startOf(line) - (startOf(firstFree) - startOf(firstFree - frozen)));
  let lines = 0;
  while (lines < ends.length - 1 && (ends[lines] ?? 0) <= distance) lines++;
  return [lines, distance - startOf(lines)] as const;
}

function scrollBehindFrozen({ _context, _sheetSkeletonManagerService }: Scroller, row: number, column: number) {
  const skeleton = _sheetSkeletonManagerService.getCurrentSkeleton();
  if (!skeleton) return undefined;
  const { startRow, ySplit, startColumn, xSplit } = _context.unit.getActiveSheet().getFreeze();
  const [sheetViewStartRow, offsetY] = scrolledTo(skeleton.rowHeightAccumulation, row, startRow, ySplit);
  const [sheetViewStartColumn, offsetX] = scrolledTo(skeleton.columnWidthAccumulation, column, startColumn, xSplit);
  return { rows: { sheetViewStartRow, offsetY }, columns: { sheetViewStartColumn, offsetX } };
}

let isPatched = false;

/**
 * Corrects how the grid scrolls to a cell behind frozen rows. It counts rows instead of measuring them, which is wrong
 * if some are hidden. In a filtered list with a frozen heading, the first records would scroll out of sight when people
 * type in them.
 */
export function patchFrozenScroll(): void {
  if (isPatched) return;
  isPatched = true;
  const scroller = SheetsScrollRenderController.prototype as unknown as Scroller;
  const { scrollToCell, _scrollToCell: reveal } = scroller;
  scroller.scrollToCell = function toCell(this: Scroller, row, column, duration) {
    const exact = scrollBehindFrozen(this, row, column);
    if (!exact) return scrollToCell.call(this, row, column, duration);
    return this._commandService.syncExecuteCommand(ScrollCommand.id, { ...exact.rows, ...exact.columns, duration });
  };
  scroller._scrollToCell = function bringInSight(this: Scroller, row, column, forceTop, forceLeft) {
    const seen = this._getViewportBounding();
    const hasScrolled = reveal.call(this, row, column, forceTop, forceLeft);
    const exact = hasScrolled && seen ? scrollBehindFrozen(this, row, column) : undefined;
    const { startRow, startColumn } = this._context.unit.getActiveSheet().getFreeze();
    const isAbove = seen && row >= startRow && row <= seen.startRow;
    const isBefore = seen && column >= startColumn && column <= seen.startColumn;
    if (!exact || !(isAbove || isBefore)) return hasScrolled;
    const scroll = { ...(isAbove && exact.rows), ...(isBefore && exact.columns) };
    return this._commandService.syncExecuteCommand(ScrollCommand.id, scroll);
  };
}
