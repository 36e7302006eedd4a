import { SmartToggleSheetsFilterCommand } from "@univerjs/sheets-filter";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { runOnWholeSheets } from "../../reading/index.ts";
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
  return runOnWholeSheets(runtime, { lazyWorkbookRef, setMessage, needsWhole: ({ id }) => NEEDS_LIST.includes(id) });
}
