import {
  type IBorderData,
  type IStyleData,
  IUniverInstanceService,
  type Nullable,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import { type IReorderRangeMutationParams, ReorderRangeMutation } from "@univerjs/sheets";
import { areaContains, areasTouch, type SheetTable } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, reorderedRows, wrapMethod } from "../../grid/index.ts";
import { tableLook } from "../../loader/index.ts";
import { tablesOn } from "../../recording/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";

/** Cells bring the colours of their table along when they change places. Stripes and edges belong to the rows. */
export function keepStripesInPlace(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  function restripe(params: IReorderRangeMutationParams): void {
    const { unitId, subUnitId, range, order } = params;
    const state = lazyWorkbookRef.current;
    const workbooks = runtime.univer.__getInjector().get(IUniverInstanceService);
    const workbook = workbooks.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET);
    const sheet = workbook?.getSheetBySheetId(subUnitId);
    const tables = state ? tablesOn(state, subUnitId).filter((table) => areasTouch(table.range, range)) : [];
    if (!workbook || !sheet || tables.length === 0) return;
    const matrix = sheet.getCellMatrix();
    const styles = workbook.getStyles();
    for (const table of tables) {
      for (let column = range.startColumn; column <= range.endColumn; column++) {
        const lookAt = looksOfColumn(table, column);
        for (const row of reorderedRows(params)) {
          const before = order[row] ?? row;
          if (!areaContains(table.range, row, column) || !areaContains(table.range, before, column)) continue;
          const [from, to] = [lookAt(before), lookAt(row)];
          const cell = matrix.getValue(row, column);
          if (from !== to && cell) matrix.setValue(row, column, { ...cell, s: inLook(styles.get(cell.s), from, to) });
        }
      }
    }
  }

  return wrapMethod(ReorderRangeMutation, "handler", (own) => (accessor, params) => {
    const isDone = own(accessor, params);
    if (isDone) restripe(params);
    return isDone;
  });
}

/** All rows between a table's edges look like one of two. */
function looksOfColumn(table: SheetTable, column: number): (row: number) => IStyleData {
  const { range, headerRowCount, totalsRowCount = 0 } = table;
  const [first, last] = [range.startRow + headerRowCount, range.endRow - totalsRowCount];
  const looks = new Map<number, IStyleData>();
  return (row) => {
    const alike = row > first + 1 && row < last ? first + 2 + ((row - first) % 2) : row;
    const known = looks.get(alike);
    if (known) return known;
    const look = tableLook(table, row, column);
    looks.set(alike, look);
    return look;
  };
}

/** What the cell has of its own stays. */
function inLook(style: Nullable<IStyleData>, from: IStyleData, to: IStyleData): IStyleData {
  const { bg, bd, ...own } = style ?? {};
  const fill = bg?.rgb === from.bg?.rgb ? to.bg : bg;
  const edges: IBorderData = { ...bd };
  for (const side of ["t", "b"] as const) {
    const [edge, former, next] = [bd?.[side], from.bd?.[side], to.bd?.[side]];
    if (edge?.s !== former?.s || edge?.cl?.rgb !== former?.cl?.rgb) continue;
    if (next) edges[side] = next;
    else delete edges[side];
  }
  return { ...own, ...(fill && { bg: fill }), ...(Object.keys(edges).length > 0 && { bd: edges }) };
}
