import { SheetCopyCommand, SheetCutCommand } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, MessageSink, Ref } from "../../view/index.ts";
import { prepareActiveRangeForGrid } from "../guards/active-range.ts";

/** Of a large file, the selected cells that nobody has looked at are fetched before they are copied. */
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
      // The accessor that came with the command is of no use any more.
      return answer === "grid" && injector.invoke((now) => copy(now, params));
    }),
  );
  return inReverse(disposers);
}
