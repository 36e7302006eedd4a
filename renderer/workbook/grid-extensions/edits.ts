/**
 * The extensions that take part in edits of cells. They need no page, so tests with random edits can run all of them.
 */
import { type Disposer, type GridRuntime, inReverse } from "../grid/index.ts";
import type { LazyWorkbook, Ref } from "../view/index.ts";
import { deleteMergesWithCells } from "./editing/deleted-merges.ts";
import { installFilledCells } from "./editing/filled-cells.ts";
import { insertColumnsLikeThoseBefore, patchInsertedFormats } from "./editing/inserted-formats.ts";
import { sortWholeLists } from "./editing/movable-rows.ts";
import { installMovedLines } from "./editing/moved-lines.ts";
import { keepMergesInPlace } from "./editing/moved-merges.ts";
import { installRemovedLines } from "./editing/removed-lines.ts";
import { patchSelectedEnds } from "./editing/selected-ends.ts";
import { writeSortedFormulas } from "./editing/sorted-formulas.ts";
import { shrinkMergesFirst } from "./editing/stretched-merges.ts";
import type { CellsInSight } from "./rules/cells-in-sight.ts";
import { installCheckedCells } from "./rules/checked-cells.ts";
import { installCopiedRuleOrder } from "./rules/copied-rules.ts";
import { askAgainForLostResults, dropOutdatedResults } from "./rules/outdated-results.ts";
import { installRuleFormulas } from "./rules/rule-formulas.ts";
import { checkTimes } from "./rules/time-rules.ts";
import { applyFiltersWhenAsked } from "./tables/applied-filters.ts";
import { fillCalculatedColumns, startCalculatedColumns } from "./tables/calculated-columns.ts";
import { reportFilteredRows } from "./tables/filtered-rows.ts";
import { keepFilterRanges } from "./tables/filters.ts";
import { growRowSums } from "./tables/growing-row-sums.ts";
import { growTables } from "./tables/growing-tables.ts";
import { growTotals } from "./tables/growing-totals.ts";
import { noteAddedCells } from "./tables/grown-with-plan.ts";
import { splitMergesInTables } from "./tables/merges-in-tables.ts";
import { moveTablesWithCells } from "./tables/moved-tables.ts";
import { completeRecords } from "./tables/new-records.ts";
import { nameOwnColumns, shortenOwnRow } from "./tables/own-columns.ts";
import { showTableLooks } from "./tables/shown-looks.ts";
import { leaveTotalsBelow } from "./tables/totals-below.ts";

/** The formulas of conditional formats and validations. */
export function installComputedRules(runtime: GridRuntime, sight: CellsInSight): Disposer {
  return inReverse([
    installRuleFormulas(runtime, sight),
    dropOutdatedResults(runtime),
    askAgainForLostResults(runtime),
    checkTimes(runtime),
    installCheckedCells(runtime, sight),
  ]);
}

/** Installs what changes other cells, tables, filters and merges along with the edited cells. */
export function followEdits(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  patchInsertedFormats();
  patchSelectedEnds();
  return inReverse([
    installFilledCells(runtime, lazyWorkbookRef),
    installMovedLines(runtime),
    installRemovedLines(runtime, lazyWorkbookRef),
    insertColumnsLikeThoseBefore(),
    shrinkMergesFirst(runtime),
    keepMergesInPlace(runtime),
    deleteMergesWithCells(runtime),
    keepFilterRanges(runtime, lazyWorkbookRef),
    applyFiltersWhenAsked(runtime),
    reportFilteredRows(runtime, lazyWorkbookRef),
    fillCalculatedColumns(runtime, lazyWorkbookRef),
    startCalculatedColumns(runtime, lazyWorkbookRef),
    moveTablesWithCells(runtime, lazyWorkbookRef),
    splitMergesInTables(runtime, lazyWorkbookRef),
    growTables(runtime, lazyWorkbookRef),
    completeRecords(runtime, lazyWorkbookRef),
    growTotals(runtime, lazyWorkbookRef),
    growRowSums(runtime, lazyWorkbookRef),
    noteAddedCells(runtime, lazyWorkbookRef),
    showTableLooks(runtime, lazyWorkbookRef),
    sortWholeLists(runtime),
    leaveTotalsBelow(runtime),
    writeSortedFormulas(runtime),
    installCopiedRuleOrder(runtime),
    nameOwnColumns(runtime, lazyWorkbookRef),
    shortenOwnRow(runtime, lazyWorkbookRef),
  ]);
}
