import { SheetCopyCommand, SheetCutCommand } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, MessageSink, Ref } from "../../view/index.ts";
import { prepareActiveRangeForGrid } from "../editing/active-range.ts";

/**
 * Loads the selected cells before they are copied. In a large file, cells that were never in sight aren't in the grid
 * yet.
 */
export function loadCopiedCells(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  setMessage: MessageSink,
): Disposer {
  const injector = runtime.univer.__getInjector();
  const disposers = [SheetCopyCommand, SheetCutCommand].map((command) =>
    wrapMethod(command, "handler", (copy) => async (accessor, params) => {
      const state = lazyWorkbookRef.current;
      if (!state || state.formulaMode || state.flags.preloadComplete) return copy(accessor, params);
      const answer = await prepareActiveRangeForGrid(runtime, lazyWorkbookRef, setMessage);
      // The command's accessor is valid only until the first wait.
      return answer === "grid" && injector.invoke((now) => copy(now, params));
    }),
  );
  return inReverse(disposers);
}
