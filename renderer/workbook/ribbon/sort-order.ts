import { CellValueType, type ICellData, type Nullable } from "@univerjs/core";
import { SheetsSortService, type SortType } from "@univerjs/sheets-sort";
import type { CellScalar } from "../../../shared/workbook/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { compareSortKeys } from "../plans/index.ts";

function scalarOf(cell: Nullable<ICellData>): CellScalar {
  const value = cell?.p?.body?.dataStream.replace(/\r\n$/, "") ?? cell?.v;
  if (value === undefined || value === null || value === "") return null;
  return cell?.t === CellValueType.BOOLEAN ? Boolean(value) : value;
}

/** Texts by their language, and empty cells last either way. */
function compareCells(direction: SortType, a: Nullable<ICellData>, b: Nullable<ICellData>): number {
  const [first, second] = [scalarOf(a), scalarOf(b)];
  const order = compareSortKeys(first, second);
  return String(direction) === "asc" || first === null || second === null ? order : -order;
}

const taught = new WeakSet<GridRuntime>();

/** The framework would sort by character codes. What belongs to sheets is there once a workbook is. */
export function sortAsPeopleDo(runtime: GridRuntime): void {
  if (taught.has(runtime) || !runtime.api.getActiveWorkbook()) return;
  taught.add(runtime);
  runtime.univer.__getInjector().get(SheetsSortService).registerCompareFn(compareCells);
}
