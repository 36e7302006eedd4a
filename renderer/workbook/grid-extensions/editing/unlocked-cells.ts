import { Direction, type IAccessor, ICommandService, IUniverInstanceService, Rectangle } from "@univerjs/core";
import {
  getPrimaryForRange,
  getSheetCommandTarget,
  SetSelectionsOperation,
  SheetsSelectionsService,
} from "@univerjs/sheets";
import { KeyCode } from "@univerjs/ui";
import { isRecord } from "../../../../shared/index.ts";
import { cellArea } from "../../../../shared/workbook/index.ts";
import { isSheetProtected, nextUnlockedCell } from "../../protection/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

/**
 * The next unlocked cell of a protected sheet, to which Tab moves in a form; Shift+Tab moves to the previous one.
 * `move` holds the parameters of the grid's command. Undefined if Tab should behave as usual.
 */
export function unlockedCellAfter(
  accessor: Pick<IAccessor, "get">,
  state: LazyWorkbook | null | undefined,
  move: unknown,
) {
  const target = getSheetCommandTarget(accessor.get(IUniverInstanceService));
  const [selection, ...others] = accessor.get(SheetsSelectionsService).getCurrentSelections();
  if (!state || !target || !selection?.primary || others.length > 0) return undefined;
  const { range, primary } = selection;
  if (!isRecord(move) || move.keycode !== KeyCode.TAB || !Rectangle.equals(range, primary)) return undefined;
  const { workbook, worksheet, unitId, subUnitId } = target;
  if (!isSheetProtected(state, subUnitId)) return undefined;
  const from = { row: primary.startRow, column: primary.startColumn };
  const open = nextUnlockedCell(state, workbook, worksheet, from, move.direction === Direction.LEFT ? -1 : 1);
  if (!open) return undefined;
  const cell = getPrimaryForRange(cellArea(open.row, open.column), worksheet);
  const { startRow, endRow, startColumn, endColumn } = cell;
  const selections = [{ range: { startRow, endRow, startColumn, endColumn }, primary: cell, style: null }];
  return {
    isInOtherRow: open.row !== from.row,
    select: () =>
      accessor
        .get(ICommandService)
        .syncExecuteCommand(SetSelectionsOperation.id, { unitId, subUnitId, selections, reveal: true }),
  };
}
