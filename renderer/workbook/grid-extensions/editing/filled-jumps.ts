import { CellModeEnum, Direction, IUniverInstanceService, ObjectMatrix } from "@univerjs/core";
import { getSelectionsService, getSheetCommandTarget } from "@univerjs/sheets";
import { ExpandSelectionCommand, MoveSelectionCommand } from "@univerjs/sheets-ui";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { type Disposer, hasContent, inReverse, spilledResults, wrapMethod } from "../../grid/index.ts";
import { activeOf } from "./arrow-moves.ts";

/**
 * Ctrl with an arrow key jumps to the last filled cell of a list. The grid treats formulas without a result as empty.
 * It also looks at all selected columns, of which another may be longer; here only the column of the active cell
 * counts.
 */
export function jumpOverFormulas(): Disposer {
  return inReverse(
    [MoveSelectionCommand, ExpandSelectionCommand].map((command) =>
      wrapMethod(command, "handler", (own) => (accessor, params) => {
        const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService))?.worksheet;
        const isOfSheet = Boolean(params && Reflect.get(params, "fromCurrentSelection"));
        // While people type a formula, the jump moves the reference that they are selecting.
        const selection = activeOf(getSelectionsService(accessor, isOfSheet));
        if (!sheet || !selection) return own(accessor, params);
        const active = selection.primary ?? selection.range;
        const isUpright = params?.direction === Direction.UP || params?.direction === Direction.DOWN;
        const counts = (row: number, column: number) =>
          isUpright
            ? column >= active.startColumn && column <= active.endColumn
            : row >= active.startRow && row <= active.endRow;
        const results = new ObjectMatrix(spilledResults(accessor, sheet));
        const restore = wrapMethod(
          sheet,
          "getMatrixWithMergedCells",
          (read) =>
            (row: number, column: number, endRow: number, endColumn: number, mode: CellModeEnum = CellModeEnum.Raw) => {
              const cells = read(row, column, endRow, endColumn, mode);
              cells.forValue((at, across, cell) => {
                const { p: _, ...rest } = cell;
                cells.setValue(at, across, { ...rest, v: counts(at, across) && hasContent(cell) ? "filled" : null });
              });
              const asked = { startRow: row, startColumn: column, endRow, endColumn };
              results.forValue((at, across) => {
                if (areaContains(asked, at, across) && counts(at, across))
                  cells.setValue(at, across, { ...cells.getValue(at, across), v: "filled" });
              });
              return cells;
            },
        );
        try {
          return own(accessor, params);
        } finally {
          restore();
        }
      }),
    ),
  );
}
