/** Reads chart parts into a model, writes them anew with their workbooks, and changes them in place. */
export {
  CHART_CONTENT_TYPE,
  chartsUsingWorkbook,
  cloneChartPart,
  isChartRelType,
} from "./chart-parts.ts";
export { ChartError } from "./errors.ts";
export { withFittingScales } from "./in-place/fitting-scales.ts";
export type { CategoryChange, ChartReshape, SeriesChange } from "./in-place/grid.ts";
export { type ChartLooks, withChartLooks } from "./in-place/plan-looks.ts";
export { planChartReshape } from "./in-place/plan-reshape.ts";
export { isEmptyChart, parseChartXml } from "./parse/classic-chart.ts";
export { parseChartExXml } from "./parse/extended-chart.ts";
export { chartModelTexts, chartPartTexts } from "./text/list-texts.ts";
export type { ChartNumberEdit } from "./text/numbers.ts";
export { type ChartPartPlan, planChartTextEdit } from "./text/plan-edit.ts";
export {
  CHART_TEXT_FIELDS,
  type ChartTextEdit,
  type ChartTextEditResult,
  type ChartTextItem,
  type ChartTextTarget,
  chartTextKey,
  ONLY_CLASSIC_CHARTS,
} from "./text/targets.ts";
export { attachChartWorkbook } from "./write/attach-workbook.ts";
export { buildChartSpaceXml } from "./write/chart-space.ts";
export { readableOnMark } from "./write/data-labels.ts";
export {
  EDITABLE_CHART_MARKER,
  NEW_CHART_KINDS,
  type NewChartContent,
  type NewChartKind,
  type NewChartSeries,
  type NewChartSpec,
  PIE_KINDS,
  pageScale,
} from "./write/new-chart.ts";
export { ChartBuilder } from "./write/range-fragments.ts";
export { writtenKind } from "./write/written-kind.ts";
