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
import { beforeAllOthers, type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

type Rows = Record<string, Record<string, Nullable<ICellData>>>;

/**
 * In a table, [@Net] is its own column. The sheet of each month may have a table with such a one, and a formula is computed
 * without knowing where it stands: so the table's name is put before it.
 */
export function nameOwnColumns(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const hook = beforeAllOthers(commands, ({ id, params }) => {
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

/** What the grid makes of a cell at one of its points. All points that belong to writing have cells. */
interface CellPoints {
  fetchThroughInterceptors(
    point: unknown,
    filter?: unknown,
  ): (cell: Nullable<ICellData>, location: ISheetLocation) => Nullable<ICellData>;
}

/** Whoever looks at a formula sees its own row as people write it. The cell keeps the form that it has. */
export function shortenOwnRow({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { writeCellInterceptor } = univer.__getInjector().get(SheetInterceptorService);
  // The grid's interceptor that finds a cell's formula asks none after it.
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
