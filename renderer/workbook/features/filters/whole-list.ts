import type { ICommandInfo } from "@univerjs/core";
import { SheetsFilterService, SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import { isRecord } from "../../../../shared/index.ts";
import { areResultsComing, holdsResults, resultsForChange } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { isSheetComing, runOnWholeSheets, untilSheetIsWhole } from "../../reading/index.ts";
import { type LazyWorkbook, type MessageSink, type Ref, readyToOpen } from "../../view/index.ts";
import { OPEN_PANEL } from "./typed-dates.ts";

/** Both look at the list as it is in the grid: how far it goes, and what its cells have to choose from. */
const NEEDS_LIST: readonly string[] = [OPEN_PANEL, SmartToggleSheetsFilterCommand.id];

/** While a long list is still coming in or being computed, its filter waits for the rest. */
export function filterWholeLists(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  setMessage: MessageSink,
): Disposer {
  /** A panel has the cells of its column to choose from, and opens at once where they were typed. */
  function showsResults({ id, params }: Readonly<ICommandInfo>): boolean {
    const sheet = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheet();
    const filter = runtime.univer.__getInjector().get(SheetsFilterService).activeFilterModel;
    if (id !== OPEN_PANEL || !sheet || !filter || !isRecord(params) || typeof params.col !== "number") return true;
    return holdsResults(runtime, sheet, { ...filter.getRange(), startColumn: params.col, endColumn: params.col });
  }
  return runOnWholeSheets(runtime, {
    lazyWorkbookRef,
    setMessage,
    needsWhole: ({ id }) => NEEDS_LIST.includes(id),
    isComing: (lazy, sheetId, command) =>
      isSheetComing(lazy, sheetId) || (areResultsComing(runtime, lazy, sheetId) && showsResults(command)),
    async untilThere(lazy, sheetId, command) {
      async function untilRead(context: { readonly setMessage: MessageSink }): Promise<boolean> {
        await untilSheetIsWhole(lazy, sheetId, context.setMessage);
        return !showsResults(command) || resultsForChange(runtime, lazy, sheetId, context.setMessage);
      }
      const isRead = await (command.id === OPEN_PANEL
        ? readyToOpen({ setMessage }, untilRead)
        : untilRead({ setMessage }));
      return isRead === true;
    },
  });
}
