import { Direction, type ICommandInfo } from "@univerjs/core";
import { ExpandSelectionCommand, JumpOver, MoveSelectionCommand, SelectAllCommand } from "@univerjs/sheets-ui";
import { isOneOf, isRecord } from "../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import { runOnWholeSheets } from "../reading/index.ts";
import { holdInputForNow, setMessage, view } from "../view/index.ts";

const MOVES = [MoveSelectionCommand.id, ExpandSelectionCommand.id];

/** To the end of a list, or all of it, which may have rows that were not read yet. */
function isJump({ id, params }: Readonly<ICommandInfo>): boolean {
  const isOverGap =
    isOneOf(id, MOVES) &&
    isRecord(params) &&
    params.jumpOver === JumpOver.moveGap &&
    (params.direction === Direction.UP || params.direction === Direction.DOWN);
  return isOverGap || id === SelectAllCommand.id;
}

/** What is typed after a jump that waits for the rest of its sheet is meant for the cell at its end. */
export function jumpOverWholeLists(runtime: GridRuntime): Disposer {
  const { lazyWorkbookRef } = view;
  let release = () => {};
  return runOnWholeSheets(runtime, {
    ...{ lazyWorkbookRef, setMessage, needsWhole: isJump },
    onWait() {
      release = holdInputForNow();
    },
    onDone: () => release(),
  });
}
