import { Direction, type IAccessor, type ICommand, IUniverInstanceService } from "@univerjs/core";
import { getSheetCommandTarget } from "@univerjs/sheets";
import { ExpandSelectionCommand, MoveSelectionCommand } from "@univerjs/sheets-ui";

let isPatched = false;

/** On a sheet that is shown from right to left, the arrow keys go where they point. */
export function patchMirroredArrows(): void {
  if (isPatched) return;
  isPatched = true;
  for (const command of [MoveSelectionCommand, ExpandSelectionCommand]) turn(command);
}

function turn<Params extends { readonly direction: Direction }>(command: ICommand<Params>): void {
  const { handler } = command;
  command.handler = (accessor: IAccessor, params) => {
    const sheet = getSheetCommandTarget(accessor.get(IUniverInstanceService))?.worksheet;
    return handler(
      accessor,
      params && sheet?.isRightToLeft() ? { ...params, direction: opposite(params.direction) } : params,
    );
  };
}

function opposite(direction: Direction): Direction {
  if (direction === Direction.LEFT) return Direction.RIGHT;
  return direction === Direction.RIGHT ? Direction.LEFT : direction;
}
