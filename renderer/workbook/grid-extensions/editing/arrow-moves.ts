import { Direction, type IRange, IUniverInstanceService, type Worksheet } from "@univerjs/core";
import { getSelectionsService, getSheetCommandTarget, type ISelectionWithStyle } from "@univerjs/sheets";
import { MoveSelectionCommand } from "@univerjs/sheets-ui";
import { clamp } from "../../../../shared/index.ts";
import { type Disposer, wrapMethod } from "../../grid/index.ts";

type Selections = ReturnType<typeof getSelectionsService>;

interface Place {
  readonly actualRow: number;
  readonly actualColumn: number;
}

/** The selected range that has the active cell. If several ranges are selected, it may be any of them. */
export const activeOf = (selections: Selections) =>
  selections.getCurrentSelections().find(({ primary }) => primary) ?? selections.getCurrentLastSelection();

/**
 * Arrow keys start at the active cell and stop at the last visible one. The grid would start at the edge of the
 * selection, and continue into hidden rows and columns. An arrow leaves a merged cell in the same row or column in
 * which another entered it.
 */
export function moveFromActiveCell(): Disposer {
  /** The selection made by the last arrow key, and the row or column in which it entered the cell. */
  let reached: { readonly selection: ISelectionWithStyle; readonly place: Place } | undefined;
  return wrapMethod(MoveSelectionCommand, "handler", (own) => (accessor, params) => {
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService))?.worksheet;
    const selections = getSelectionsService(accessor, params?.fromCurrentSelection);
    const active = activeOf(selections);
    if (!params || !sheet || !active) return own(accessor, params);
    const { startRow, endRow, startColumn, endColumn } = active.primary ?? active.range;
    const range = { startRow, endRow, startColumn, endColumn };
    if (!hasVisibleBeyond(sheet, range, params.direction)) return false;
    const primary = active.primary && { ...active.primary, ...(reached?.selection === active && reached.place) };
    const start = { ...active, range, primary } as ReturnType<typeof selections.getCurrentLastSelection>;
    const restore = wrapMethod(selections, "getCurrentLastSelection", () => () => start);
    try {
      return own(accessor, params);
    } finally {
      restore();
      const selection = activeOf(selections);
      reached = primary && selection?.primary ? { selection, place: nearest(selection.primary, primary) } : undefined;
    }
  });
}

const nearest = ({ startRow, endRow, startColumn, endColumn }: IRange, from: Place): Place => ({
  actualRow: clamp(from.actualRow, startRow, endRow),
  actualColumn: clamp(from.actualColumn, startColumn, endColumn),
});

function hasVisibleBeyond(sheet: Worksheet, range: IRange, direction: Direction): boolean {
  const some = (from: number, step: number, count: number, isVisible: (index: number) => boolean) => {
    for (let index = from; index >= 0 && index < count; index += step) if (isVisible(index)) return true;
    return false;
  };
  const rows = (from: number, step: number) => some(from, step, sheet.getRowCount(), (row) => sheet.getRowVisible(row));
  const columns = (from: number, step: number) =>
    some(from, step, sheet.getColumnCount(), (column) => sheet.getColVisible(column));
  switch (direction) {
    case Direction.UP:
      return rows(range.startRow - 1, -1);
    case Direction.DOWN:
      return rows(range.endRow + 1, 1);
    case Direction.LEFT:
      return columns(range.startColumn - 1, -1);
    case Direction.RIGHT:
      return columns(range.endColumn + 1, 1);
  }
}
