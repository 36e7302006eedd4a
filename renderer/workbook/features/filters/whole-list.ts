import type { ICommandInfo } from "@univerjs/core";
import { SheetsFilterService, SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import { isRecord } from "../../../../shared/index.ts";
import { areResultsPending, holdsResults, resultsForChange } from "../../formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { isSheetLoading, runOnWholeSheets, untilSheetIsWhole } from "../../reading/index.ts";
import { type LazyWorkbook, type MessageSink, type Ref, readyToOpen } from "../../view/index.ts";
import { OPEN_PANEL } from "./typed-dates.ts";

/** Commands that need the complete list, for its size and for the values to choose from. */
const NEEDS_LIST: readonly string[] = [OPEN_PANEL, SmartToggleSheetsFilterCommand.id];

/** Makes the commands of a filter wait until the list is loaded and computed. */
export function filterWholeLists(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  setMessage: MessageSink,
): Disposer {
  /**
   * Whether a filter's column has results of formulas. If all its values were typed, the panel can open immediately.
   */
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
      isSheetLoading(lazy, sheetId) || (areResultsPending(runtime, lazy, sheetId) && showsResults(command)),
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
