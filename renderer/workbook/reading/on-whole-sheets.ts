import { type ICommandInfo, ICommandService } from "@univerjs/core";
import { wordsFor } from "../../ui-kit/index.ts";
import { type Disposer, type GridRuntime, refuseCommand } from "../grid/index.ts";
import type { LazyWorkbook, MessageSink, Ref } from "../view/index.ts";
import { isSheetLoading, untilSheetIsWhole } from "./whole-sheet.ts";

interface WholeSheetCommands {
  readonly lazyWorkbookRef: Ref<LazyWorkbook>;
  readonly setMessage: MessageSink;
  /** Whether the command needs the complete list. */
  readonly needsWhole: (command: Readonly<ICommandInfo>) => boolean;
  /**
   * Whether the command has to wait for something besides the rest of the sheet, such as results. `untilThere` waits
   * for that.
   */
  readonly isComing?: (lazy: LazyWorkbook, sheetId: string, command: Readonly<ICommandInfo>) => boolean;
  /** Resolves to false if people have cancelled the command meanwhile. */
  readonly untilThere?: (lazy: LazyWorkbook, sheetId: string, command: Readonly<ICommandInfo>) => Promise<unknown>;
  /** Called when a command begins to wait. `onDone` is called when it has run. */
  readonly onWait?: () => void;
  readonly onDone?: () => unknown;
}

/** Makes some commands wait until a long sheet is loaded completely. */
export function runOnWholeSheets(
  runtime: GridRuntime,
  {
    lazyWorkbookRef,
    setMessage,
    needsWhole,
    isComing = isSheetLoading,
    untilThere = (lazy, sheetId) => untilSheetIsWhole(lazy, sheetId, setMessage),
    onWait,
    onDone,
  }: WholeSheetCommands,
): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const before = commands.beforeCommandExecuted((command) => {
    const lazy = lazyWorkbookRef.current;
    const sheetId = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheetId();
    if (!needsWhole(command) || !lazy || !sheetId || !isComing(lazy, sheetId, command)) return;
    const { id, params } = command;
    onWait?.();
    void untilThere(lazy, sheetId, command)
      .then((isWanted) => isWanted !== false && !lazy.disposed && commands.executeCommand(id, params))
      .catch((error: unknown) => setMessage(wordsFor(error)))
      .finally(onDone);
    refuseCommand(commands, command, "the list is still coming in");
  });
  return () => before.dispose();
}
