import { type IAccessor, IUniverInstanceService } from "@univerjs/core";
import { getSheetCommandTarget, SheetsSelectionsService } from "@univerjs/sheets";
import { MoveSelectionEnterAndTabCommand } from "@univerjs/sheets-ui";
import { KeyCode } from "@univerjs/ui";

/** Keeps the cell where a row was begun that is being filled with Tab. The framework doesn't export it. */
interface RowStarts {
  getCurrentBySearch(place: object): unknown;
  remove(place: object): unknown;
}

const isRowStarts = (service: unknown): service is RowStarts =>
  typeof service === "object" && service !== null && "getCurrentBySearch" in service && "remove" in service;

let isPatched = false;
/** Where the last of these moves led. */
let reached: string | undefined;

/** Enter after cells that were filled with Tab goes to the first of them in the next row, unless people went elsewhere. */
export function patchTabbedRows(): void {
  if (isPatched) return;
  isPatched = true;
  const { handler } = MoveSelectionEnterAndTabCommand;
  MoveSelectionEnterAndTabCommand.handler = (accessor: IAccessor, params) => {
    const isElsewhere = selectedCell(accessor) !== reached;
    const get = ((...asked: Parameters<IAccessor["get"]>) => {
      const service: unknown = accessor.get(...asked);
      const target = isElsewhere && isRowStarts(service) && getSheetCommandTarget(accessor.get(IUniverInstanceService));
      if (target && isRowStarts(service))
        service.remove({ unitId: target.unitId, sheetId: target.subUnitId, keycode: KeyCode.TAB });
      return service;
    }) as IAccessor["get"];
    const moved = handler({ ...accessor, get }, params);
    reached = selectedCell(accessor);
    return moved;
  };
}

function selectedCell(accessor: IAccessor): string | undefined {
  const target = getSheetCommandTarget(accessor.get(IUniverInstanceService));
  const primary = accessor.get(SheetsSelectionsService).getCurrentLastSelection()?.primary;
  return target && primary ? `${target.subUnitId} ${primary.actualRow} ${primary.actualColumn}` : undefined;
}
