import type { IRange } from "@univerjs/core";
import type { FUniver } from "@univerjs/core/facade";
import type { FRange, FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import type { GridRuntime } from "../grid/index.ts";
import type { ViewContext } from "./view-context.ts";

/** What a command acts on: the selection of the shown sheet. */
export interface GridTarget {
  readonly runtime: GridRuntime;
  readonly api: FUniver;
  readonly workbook: FWorkbook;
  readonly sheet: FWorksheet;
  /** The range selected last; its top-left cell is the active one unless the selection says otherwise. */
  readonly range: FRange;
  readonly ranges: readonly IRange[];
}

/** Absent while no workbook is shown or nothing is selected. */
export function gridTarget({ gridRef }: ViewContext): GridTarget | undefined {
  const runtime = gridRef.current;
  const workbook = runtime?.api.getActiveWorkbook();
  const sheet = workbook?.getActiveSheet();
  const range = sheet?.getActiveRange();
  if (!runtime || !workbook || !sheet || !range) return undefined;
  const ranges = sheet
    .getSelection()
    ?.getActiveRangeList()
    .map((one) => one.getRange());
  return { runtime, api: runtime.api, workbook, sheet, range, ranges: ranges ?? [range.getRange()] };
}

/** The cell that is typed into: a merged one by its first cell. */
export function activeCellOf({ sheet, range }: GridTarget): FRange {
  return sheet.getActiveCell() ?? sheet.getRange(range.getRow(), range.getColumn());
}

/** Whole rows and columns may come without bounds. */
export function coversColumns({ sheet }: GridTarget, { startRow, endRow }: IRange): boolean {
  return !(startRow > 0) && !(endRow < sheet.getMaxRows() - 1);
}
