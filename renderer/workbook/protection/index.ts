/** Protects sheets, workbooks, pivot tables and array formulas from changes. */
export { brokenArray } from "./array-cells.ts";
export { type CellGuards, commonGuards, lockCells, nextUnlockedCell } from "./cell-locks.ts";
export { keepLockedCells } from "./locked-editing.ts";
export { pivotObjection } from "./pivot-cells.ts";
export { mergesInTable, pivotRefusalOf, type Refusal, refusalOf, refusalTexts } from "./protected-changes.ts";
export { isSheetProtected, isWithoutCells, keepsObjects } from "./protection.ts";
export { t as protectionTexts } from "./texts.ts";
