import { type ICellData, ICommandService, type Nullable } from "@univerjs/core";
import {
  BEFORE_CELL_EDIT,
  type ISetRangeValuesMutationParams,
  type ISheetLocation,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { nameOwnTable, shortenThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, listenFirst, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

type Rows = Record<string, Record<string, Nullable<ICellData>>>;

/**
 * Adds the table's name to references such as [@Net], which people type for a column of the formula's own table.
 * Several tables may have a column of that name, and the engine computes a formula without knowing its place.
 */
export function nameOwnColumns(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const hook = listenFirst(commands, ({ id, params }) => {
    const lazy = lazyWorkbookRef.current;
    if (id !== SetRangeValuesMutation.id || !lazy) return;
    const { unitId, subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
    const written = Object.entries((cellValue ?? {}) as Rows).flatMap(([row, cells]) =>
      Object.entries(cells).flatMap(([column, cell]) =>
        cell?.f?.includes("[") ? { row: Number(row), column: Number(column), cell, formula: cell.f } : [],
      ),
    );
    if (written.length === 0) return;
    const sheetName = worksheetAt(runtime, unitId, subUnitId)?.getName();
    const tables = tablesOf(lazy).filter((table) => table.sheetName === sheetName);
    for (const { row, column, cell, formula } of written) {
      const own = tables.find(({ area }) => areaContains(area, row, column));
      if (own) cell.f = nameOwnTable(formula, own.name, own.columns);
    }
  });
  return () => hook.dispose();
}

/** The grid's interceptors for writing cells. All of their values are cells. */
interface CellPoints {
  fetchThroughInterceptors(
    point: unknown,
    filter?: unknown,
  ): (cell: Nullable<ICellData>, location: ISheetLocation) => Nullable<ICellData>;
}

/**
 * Shows references to the formula's own row in the short form, as people type them. The cell itself keeps the full
 * form.
 */
export function shortenOwnRow({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { writeCellInterceptor } = univer.__getInjector().get(SheetInterceptorService);
  // The grid's interceptor for a cell's formula doesn't call the next one, so its result is changed here.
  return wrapMethod(writeCellInterceptor as CellPoints, "fetchThroughInterceptors", (fetch) => (point, filter) => {
    const offer = fetch(point, filter);
    if (point !== BEFORE_CELL_EDIT) return offer;
    return (found, location) => {
      const [lazy, cell] = [lazyWorkbookRef.current, offer(found, location)];
      if (!lazy || !cell?.f?.includes("[")) return cell;
      const { worksheet, row, col } = location;
      const sheetName = worksheet.getName();
      const own = tablesOf(lazy).find((table) => table.sheetName === sheetName && areaContains(table.area, row, col));
      return { ...cell, f: shortenThisRow(cell.f, own?.name) };
    };
  });
}
