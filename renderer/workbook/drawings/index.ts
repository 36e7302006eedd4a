/** Charts, pictures, shapes and sparklines as records: made from cells, found in the file, and changed. */
export { addedId } from "./added-ids.ts";
export { changeVisual } from "./change-visual.ts";
export { type ChartKind, EDITABLE_KINDS, isRoundKind, kindOfChart, linesOfCombo } from "./chart-kind.ts";
export { absoluteReference, type DetectedChartData, detectChartSeries } from "./chart-series.ts";
export { buildChartVisual, chartVisual, frameAt, plotsOfKind } from "./chart-visual.ts";
export { CHART_EXECUTORS, editOneChart } from "./charts.ts";
export { dateCategories, formatsOf, withDateLabels } from "./date-labels.ts";
export { editedChart } from "./edited-chart.ts";
export { findVisual, shownVisuals } from "./file-visuals.ts";
export { forgetLiveSeries, type SeriesData, setLiveSeries, withSeriesData } from "./live-series.ts";
export { chartPalette, paletteColor, pointColor, seriesColor } from "./palette.ts";
export { readPicture } from "./picture-reads.ts";
export { anchorFor, fittedPicture, PICTURE_EXECUTORS } from "./pictures.ts";
export { keepVisualIds, ownVisual } from "./saved-visuals.ts";
export { editedShape, newShapeVisual } from "./shape-visual.ts";
export { SHAPE_EXECUTORS } from "./shapes.ts";
export { SPARKLINE_EXECUTORS } from "./sparklines.ts";
export { removeVisual, replaceAdded, visualChange } from "./visual-change.ts";
