import { type IAccessor, IUniverInstanceService } from "@univerjs/core";
import { getSheetCommandTarget, SheetsSelectionsService } from "@univerjs/sheets";
import { MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";
import { type Disposer, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { unlockedCellAfter } from "./unlocked-cells.ts";

/** The grid's record of the cell where people began to fill a row with Tab. It isn't exported. */
interface RowStarts {
  getCurrentBySearch(place: object): unknown;
  remove(place: object): unknown;
}

const isRowStarts = (service: unknown): service is RowStarts =>
  typeof service === "object" && service !== null && "getCurrentBySearch" in service && "remove" in service;

/**
 * After people have filled cells with Tab, Enter moves to the next row, below the first of these cells. This ends when
 * they select another cell. The grid only ends it when they do so by an arrow key, and not by the mouse.
 */
export function installTabbedRows(lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  /** The cell that the last Tab or Enter selected. */
  let reached: string | undefined;
  return wrapMethod(MoveSelectionEnterAndTabCommand, "handler", (own) => (accessor, params) => {
    const isElsewhere = selectedCell(accessor) !== reached;
    const target = getSheetCommandTarget(accessor.get(IUniverInstanceService));
    const place = target && { unitId: target.unitId, sheetId: target.subUnitId, keycode: KeyCode.TAB };
    let starts: RowStarts | undefined;
    const get = ((...asked: Parameters<IAccessor["get"]>) => {
      const service: unknown = accessor.get(...asked);
      if (isRowStarts(service)) {
        starts = service;
        if (isElsewhere && place) service.remove(place);
      }
      return service;
    }) as IAccessor["get"];
    const open = unlockedCellAfter(accessor, lazyWorkbookRef.current, params);
    const moved = own({ ...accessor, get }, params);
    if (open) {
      open.select();
      // Tab has moved to another row of the form, where a new row of entries begins.
      if (open.isInOtherRow && place) starts?.remove(place);
    }
    reached = selectedCell(accessor);
    return moved || open !== undefined;
  });
}

function selectedCell(accessor: IAccessor): string | undefined {
  const target = getSheetCommandTarget(accessor.get(IUniverInstanceService));
  const primary = accessor.get(SheetsSelectionsService).getCurrentLastSelection()?.primary;
  return target && primary ? `${target.subUnitId} ${primary.actualRow} ${primary.actualColumn}` : undefined;
}
