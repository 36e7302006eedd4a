import { ICommandService } from "@univerjs/core";
import { SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import { type Disposer, type GridRuntime, refuseCommand } from "../../grid/index.ts";
import { isSheetComing, untilSheetIsWhole } from "../../reading/index.ts";
import type { LazyWorkbook, MessageSink, Ref } from "../../view/index.ts";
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
