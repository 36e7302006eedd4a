/** Pivot tables: creating, refreshing, changing and filtering them. */
export { buildPivot } from "./build-pivot.ts";
export {
  editPivot,
  fillPivotsOfFile,
  openPivotDialog,
  pickPivotFilter,
  refreshAllPivots,
  refreshShownPivots,
} from "./commands.tsx";
export { markPivotFilters, pivotFilterHint } from "./filter-marks.ts";
export { missingHeadings } from "./nameless-fields.ts";
export { type PivotChart, pivotChartAt, pivotSeries, pivotTotalsAt } from "./pivot-chart.ts";
export { installPivotData } from "./pivot-data.ts";
export { replaceStored } from "./records.ts";
export { refreshSheetPivots } from "./refresh.ts";
export { SlicerStack } from "./slicers/slicer-stack.tsx";
export { selectMembers, setTimelineRange, toggleSlicerMember } from "./slicers/slicing.ts";
export { filtersOf, pivotFilters, removeFilter } from "./slicers/store.ts";
