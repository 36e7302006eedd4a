/** What agents do in a workbook's view: they read it, and change it by plans. */

export { addedId } from "./applying/drawings/added-ids.ts";
export { type DetectedChartData, detectChartSeries } from "./applying/drawings/chart-series.ts";
export { buildChartVisual, chartVisual, frameAt, plotsOfKind } from "./applying/drawings/chart-visual.ts";
export { dateCategories, formatsOf, withDateLabels } from "./applying/drawings/date-labels.ts";
export { editedChart } from "./applying/drawings/edited-chart.ts";
export { anchorFor, fittedPicture } from "./applying/drawings/pictures.ts";
export { compareSortKeys } from "./plans/sorting.ts";
export type { PlanPreview, WorkbookPlan } from "./plans/workbook-plan.ts";
export type { WorkbookSessionEngine } from "./session/session-engine.ts";
export type { XlsxToolHost } from "./tool-host.ts";
