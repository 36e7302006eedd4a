import { Direction, type ICommandInfo } from "@univerjs/core";
import { ExpandSelectionCommand, JumpOver, MoveSelectionCommand } from "@univerjs/sheets-ui";
import { isOneOf, isRecord } from "../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import { runOnWholeSheets } from "../reading/index.ts";
import { setMessage, view } from "../view/index.ts";
import { holdTyped, openEarlyField, releaseTyped } from "./early-field.ts";
import { enterTypedAhead } from "./typed-ahead.ts";

const MOVES = [MoveSelectionCommand.id, ExpandSelectionCommand.id];

/** To the end of a list, which may be in rows that were not read yet. */
function isJump({ id, params }: Readonly<ICommandInfo>): boolean {
  return (
    isOneOf(id, MOVES) &&
    isRecord(params) &&
    params.jumpOver === JumpOver.moveGap &&
    (params.direction === Direction.UP || params.direction === Direction.DOWN)
  );
}

/** What is typed after a jump that waits for the rest of its sheet is meant for the cell at its end. */
export function jumpOverWholeLists(runtime: GridRuntime, host: HTMLElement): Disposer {
  const { lazyWorkbookRef } = view;
  return runOnWholeSheets(runtime, {
    ...{ lazyWorkbookRef, setMessage, needsWhole: isJump },
    onWait() {
      host.inert = true;
      openEarlyField();
      holdTyped();
    },
    onDone() {
      releaseTyped();
      return enterTypedAhead(runtime, host);
    },
  });
}
