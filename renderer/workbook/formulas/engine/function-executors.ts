/** The functions that the grid's engine lacks, or that have other results here. */
import { FUNCTION_NAMES_INFORMATION, IFunctionService } from "@univerjs/engine-formula";
import { registerExecutors, registerFunctions } from "../../../../xlsx-runtime/functions/index.ts";
import { type Disposer, type GridRuntime, inReverse } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { createCellFunction } from "./cell-function.ts";
import { createWhatIfFunction } from "./what-if-function.ts";
import { tablesOf } from "./workbook-tables.ts";

export function registerFormulaExecutors(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const registry = runtime.univer.__getInjector().get(IFunctionService);
  const file = () => lazyWorkbookRef.current?.file;
  const disposers = [
    registerFunctions(
      registry,
      () => file()?.date1904 === true,
      () => (lazyWorkbookRef.current ? tablesOf(lazyWorkbookRef.current) : []),
    ),
    registerExecutors(registry, [
      { name: FUNCTION_NAMES_INFORMATION.CELL, make: (own) => own && createCellFunction(own, { file }) },
      { name: "TABLE", make: () => createWhatIfFunction(runtime, lazyWorkbookRef) },
    ]),
  ];
  return inReverse(disposers);
}
