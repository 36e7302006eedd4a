/** Installs all changes to the grid's formula engine. */
import { patchEngine } from "../../../../xlsx-runtime/functions/index.ts";
import { type Disposer, type GridRuntime, inReverse, whenSheetsStart } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { installFileSources } from "../sources/install.ts";
import { installAffectedFormulas } from "./affected-formulas.ts";
import { installCalculationSlices } from "./calculation-slices.ts";
import { installChangedAreas } from "./changed-areas.ts";
import { installFixedArrays } from "./fixed-arrays.ts";
import { installFormatChanges } from "./format-changes.ts";
import { installFormatOnlyUndo } from "./format-undo.ts";
import { keepResultsUntilComputed } from "./former-results.ts";
import { installFormulaCells } from "./formula-cells.ts";
import { installFormulaNames } from "./formula-names.ts";
import { installFreshDependencies } from "./fresh-dependencies.ts";
import { registerFormulaExecutors } from "./function-executors.ts";
import { computeOnlyShownTotals, installHiddenRows } from "./hidden-rows.ts";
import { installMovedReferences } from "./moves/moved-references.ts";
import { followMovedSheets } from "./moves/moved-sheets.ts";
import { installResults } from "./results.ts";
import { makeRoomForCells } from "./room-for-cells.ts";
import { installRulePositions } from "./rule-positions.ts";
import { installCachedValueInterceptor, installUncomputedCells } from "./shown-cells.ts";
import { installTableHeaders } from "./table-headers.ts";
import { installTableReferences } from "./table-references.ts";
import { installTakenFormats } from "./taken-formats.ts";

/** Called once the grid exists, and before it shows its first workbook. */
export function installFormulaEngine(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  patchEngine();
  const disposers = [
    installFileSources(runtime, lazyWorkbookRef),
    installResults(runtime, lazyWorkbookRef),
    installFormulaCells(runtime, lazyWorkbookRef),
    installHiddenRows(runtime),
    // The engine registers its own functions with the first workbook, which comes long after the grid.
    whenSheetsStart(runtime, () => registerFormulaExecutors(runtime, lazyWorkbookRef)),
    installTableReferences(runtime, lazyWorkbookRef),
    installFormulaNames(runtime),
    whenSheetsStart(runtime, () => installTakenFormats(runtime, lazyWorkbookRef)),
    whenSheetsStart(runtime, () => installTableHeaders(runtime, lazyWorkbookRef)),
    whenSheetsStart(runtime, () => installMovedReferences(runtime, lazyWorkbookRef)),
    followMovedSheets(runtime),
    makeRoomForCells(runtime),
    installFormatOnlyUndo(runtime),
    installFormatChanges(runtime),
    keepResultsUntilComputed(runtime),
    installFixedArrays(runtime),
    whenSheetsStart(runtime, () => installChangedAreas(runtime)),
    whenSheetsStart(runtime, () => computeOnlyShownTotals(runtime)),
    whenSheetsStart(runtime, () => installCalculationSlices(runtime, lazyWorkbookRef)),
    whenSheetsStart(runtime, () => installAffectedFormulas(runtime, lazyWorkbookRef)),
    whenSheetsStart(runtime, () => installFreshDependencies(runtime)),
    whenSheetsStart(runtime, () => installRulePositions(runtime)),
    whenSheetsStart(runtime, () => installCachedValueInterceptor(runtime, lazyWorkbookRef)),
    whenSheetsStart(runtime, () => installUncomputedCells(runtime, lazyWorkbookRef)),
  ];
  return inReverse(disposers);
}
