/** The records of charts, pictures, shapes and sparklines: created from cells, read from the file, and changed. */
export { addedId } from "./added-ids.ts";
export { changeVisual } from "./change-visual.ts";
export { type ChartBlock, chartCells } from "./chart-cells.ts";
export { chartDifference, dataOf } from "./chart-difference.ts";
export {
  type ChartKind,
  EDITABLE_KINDS,
  isRoundKind,
  kindOfChart,
  plotsOfSeries,
  seriesOnSecondAxis,
} from "./chart-kind.ts";
export {
  absoluteReference,
  type ChartLayout,
  categoryLevels,
  type DetectedChartData,
  detectChartSeries,
  linesIn,
} from "./chart-series.ts";
export {
  buildChartVisual,
  chartVisual,
  combinedChart,
  frameAt,
  OTHER_SCALE,
  plotsOfKind,
  secondaryAxisOf,
} from "./chart-visual.ts";
export { CHART_EXECUTORS, editOneChart } from "./charts.ts";
export { dateCategories, dateLabel, formatsOf, withDateLabels } from "./date-labels.ts";
export { editedChart } from "./edited-chart.ts";
export { findVisual, shownVisuals } from "./file-visuals.ts";
export { forgetLiveSeries, type SeriesData, setSeriesData } from "./live-series.ts";
export { chartPalette, paletteColor, pointColor, seriesColor } from "./palette.ts";
export { readPicture } from "./picture-reads.ts";
export { anchorFor, fittedPicture, PICTURE_EXECUTORS, pictureDataUrl, placeOf } from "./pictures.ts";
export { hiddenIn, pointsInSight } from "./points-in-sight.ts";
export { isDeleted, setRenewal, untilPointsRenewed, withRenewedPoints } from "./renewed-points.ts";
export { keepVisualIds, ownVisual } from "./saved-visuals.ts";
export { onlySelected, type SelectedLines, selectedLines } from "./selected-lines.ts";
export { nameOfSeries } from "./series-name.ts";
export { editedShape, newShapeVisual } from "./shape-visual.ts";
export { SHAPE_EXECUTORS } from "./shapes.ts";
export { SPARKLINE_EXECUTORS } from "./sparklines.ts";
export { asAdded, asCopied, removeVisual, replaceAdded, visualChange } from "./visual-change.ts";
