/** Changes the grid where it doesn't behave as people expect of a spreadsheet. */
export { type ClipboardCommand, pasteToWaitFor, runSheetClipboardCommand } from "./clipboard/clipboard-commands.ts";
export { loadCopiedCells } from "./clipboard/missing-cells.ts";
export { whyRowsCannotMove } from "./editing/movable-rows.ts";
export { followFindMatches, replaceInFormulas, searchOnEnter } from "./find/find-matches.ts";
export { installFindReplaceProvider } from "./find/find-provider.ts";
export { replaceUnsearched } from "./find/unsearched-replacing.ts";
export { type CrossHighlightTracker, createCrossHighlightTracker } from "./highlight/tracker.ts";
export { installGridExtensions } from "./install.ts";
export { shrinkage } from "./rendering/fitted-texts.ts";
export { numberWithin } from "./rendering/narrow-numbers.ts";
export { computeRuleFormulas } from "./rules/rule-formulas.ts";
export { openNewValidation } from "./rules/validation-form.ts";
export { followRecords } from "./tables/growing-references.ts";
export { type AddedCell, cellsAddedWithPlan, describeGrownWithPlan } from "./tables/grown-with-plan.ts";
export { tableLook, withTableLook } from "./tables/looks.ts";
export { shownTable, showTableFilter } from "./tables/resting-filters.ts";
export { dropEmptyRecords, shiftTables } from "./tables/table-size.ts";
export { describedTable, tablesOn } from "./tables/tables-on.ts";
