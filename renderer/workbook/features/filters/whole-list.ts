import { ICommandService } from "@univerjs/core";
import { SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import type { Disposer } from "../../formulas/engine/patches.ts";
import { refuseCommand } from "../../grid/refuse-command.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import type { LazyWorkbook } from "../../loader/lazy-workbook.ts";
import { isSheetComing, untilSheetIsWhole } from "../../loader/whole-sheet.ts";
import type { MessageSink, Ref } from "../../window/view-context.ts";
import { OPEN_PANEL } from "./typed-dates.ts";

/** Both look at the list as it is in the grid: how far it goes, and what its cells have to choose from. */
const NEEDS_LIST: readonly string[] = [OPEN_PANEL, SmartToggleSheetsFilterCommand.id];

/** While a long list is still coming in, its filter waits for the rest. */
export function filterWholeLists(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  setMessage: MessageSink,
): Disposer {
  const commands = runtime.univer.__getInjector().get(ICommandService);
  const before = commands.beforeCommandExecuted((command) => {
    const lazy = lazyWorkbookRef.current;
    const sheetId = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheetId();
    if (!NEEDS_LIST.includes(command.id) || !lazy || !sheetId || !isSheetComing(lazy, sheetId)) return;
    const { id, params } = command;
    void untilSheetIsWhole(lazy, sheetId, setMessage).then(() => !lazy.disposed && commands.executeCommand(id, params));
    refuseCommand(commands, command, "the list is still coming in");
  });
  return () => before.dispose();
}
