/** Everything that the grid's formula engine is taught, for one grid. */

import { ICommandService } from "@univerjs/core";
import { IFunctionService, LexerTreeBuilder, SetFormulaCalculationStartMutation } from "@univerjs/engine-formula";
import type { FormulaTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, whenSheetsStart } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { installFileSources } from "../sources/install.ts";
import { installFormatChanges } from "./format-changes.ts";
import { installFormatOnlyUndo } from "./format-undo.ts";
import { installFormulaCells } from "./formula-cells.ts";
import { patchFormulaLexer } from "./formula-text.ts";
import { registerFormulaExecutors } from "./function-executors.ts";
import { installHiddenRows } from "./hidden-rows.ts";
import { installResults } from "./results.ts";
import { installRulePositions } from "./rule-positions.ts";
import { installCachedValueInterceptor } from "./shown-cells.ts";
import { tablesOf } from "./workbook-tables.ts";

/** Called once the grid exists, and before it shows its first workbook. */
export function installFormulaEngine(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const disposers = [
    installFileSources(runtime, lazyWorkbookRef),
    installResults(runtime, lazyWorkbookRef),
    installFormulaCells(runtime, lazyWorkbookRef),
    installHiddenRows(runtime),
    // The engine registers its own functions with the first workbook, which comes long after the grid.
    whenSheetsStart(runtime, () => registerFormulaExecutors(runtime, lazyWorkbookRef)),
    installTableReferences(runtime, lazyWorkbookRef),
    installFormatOnlyUndo(runtime),
    installFormatChanges(runtime),
    whenSheetsStart(runtime, () => installRulePositions(runtime)),
    whenSheetsStart(runtime, () => installCachedValueInterceptor(runtime, lazyWorkbookRef)),
  ];
  return inReverse(disposers);
}

function installTableReferences({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const functions = injector.get(IFunctionService);
  let tables: readonly FormulaTable[] = [];
  let key = "";
  const refresh = () => {
    const now = lazyWorkbookRef.current ? tablesOf(lazyWorkbookRef.current) : [];
    const nowKey = JSON.stringify(now);
    if (nowKey === key) return;
    // The engine remembers how it read a formula, and with it where the tables were.
    functions.deleteFormulaAstCacheKey("[", ...[...tables, ...now].map(({ name }) => name));
    [tables, key] = [now, nowKey];
  };
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id }) => {
    if (id === SetFormulaCalculationStartMutation.id) refresh();
  });
  const restoreLexer = patchFormulaLexer(injector.get(LexerTreeBuilder), () => tables);
  return () => {
    hook.dispose();
    restoreLexer();
  };
}
