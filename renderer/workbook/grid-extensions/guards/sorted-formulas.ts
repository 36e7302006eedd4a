import type { ICellData, IObjectMatrixPrimitiveType, Nullable } from "@univerjs/core";
import {
  type ISetRangeValuesMutationParams,
  ReorderRangeCommand,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";

type Cells = IObjectMatrixPrimitiveType<Nullable<ICellData>>;

function formulasIn(cells: Cells): Cells {
  const formulas: Cells = {};
  for (const [row, line] of Object.entries(cells))
    for (const [column, cell] of Object.entries<Nullable<ICellData>>(line ?? {})) {
      if (!cell?.f && !cell?.si) continue;
      const { f = null, si = null, v, t } = cell;
      formulas[Number(row)] = { ...formulas[Number(row)], [column]: { f, si, v, t } };
    }
  return formulas;
}

/**
 * Formulas are written anew once their rows have changed places. The grid writes all other cells of the list along with
 * them, in the formats that they had where they were: a table's stripes would go with its records.
 */
export function writeSortedFormulasAlone({ univer }: GridRuntime): Disposer {
  const withoutOthers = <Change extends { readonly id: string; readonly params?: object }>(change: Change): Change => {
    if (change.id !== SetRangeValuesMutation.id || !change.params) return change;
    const { cellValue } = change.params as ISetRangeValuesMutationParams;
    return { ...change, params: { ...change.params, cellValue: formulasIn(cellValue ?? {}) } };
  };
  return wrapMethod(univer.__getInjector().get(SheetInterceptorService), "onCommandExecute", (own) => (info) => {
    const changes = own(info);
    if (info.id !== ReorderRangeCommand.id) return changes;
    return { ...changes, redos: changes.redos.map(withoutOthers), undos: changes.undos.map(withoutOthers) };
  });
}
