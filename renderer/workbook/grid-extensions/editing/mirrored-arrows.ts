import { Direction, type IAccessor, type ICommand, IUniverInstanceService } from "@univerjs/core";
import { getSheetCommandTarget } from "@univerjs/sheets";
import { ExpandSelectionCommand, MoveSelectionCommand } from "@univerjs/sheets-ui";
import { type Disposer, inReverse, wrapMethod } from "../../grid/index.ts";

/** Exchanges the left and right arrow keys on a sheet that is shown from right to left. */
export function mirrorArrows(): Disposer {
  return inReverse([turn(MoveSelectionCommand), turn(ExpandSelectionCommand)]);
}

function turn<Params extends { readonly direction: Direction }>(command: ICommand<Params>): Disposer {
  return wrapMethod(command, "handler", (own) => (accessor: IAccessor, params) => {
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService))?.worksheet;
    return own(
      accessor,
      params && sheet?.isRightToLeft() ? { ...params, direction: opposite(params.direction) } : params,
    );
  });
}

function opposite(direction: Direction): Direction {
  if (direction === Direction.LEFT) return Direction.RIGHT;
  return direction === Direction.RIGHT ? Direction.LEFT : direction;
}
