/** What the controls for charts, pictures and shapes send. */
import { isOneOf } from "../../../../shared/index.ts";
import type { VisualObject } from "../../../../shared/workbook/index.ts";
import { dataLabelsSchema, legendSchema } from "../../../../shared/workbook/index.ts";
import { EDITABLE_KINDS } from "../../drawings/index.ts";
import { type CommandHandlers, setMessage, type ViewContext } from "../../view/index.ts";
import { insertChart } from "../charts/insert-chart.ts";
import { openRecommendedCharts } from "../charts/recommended-dialog.tsx";
import { openChartData, openChartFormat, openChartTitle, openVisualEditor } from "../editing/open-editor.tsx";
import { setChartTitle, type TitleTarget } from "../editing/text-dialogs.tsx";
import { deleteVisual, editChart, refusesChange } from "../editing/visual-changes.ts";
import { visualStore } from "../layer/visual-store.ts";
import { t } from "../messages.ts";
import { insertPictureFromFile } from "../pictures/insert-picture.ts";
import { openScreenshotDialog } from "../pictures/screenshot-dialog.tsx";
import { insertShapeHere, insertTextBox } from "../shapes/insert-shape.ts";
import { findShownVisual } from "../shown-visuals.ts";
import { openSparklineDialog } from "../sparklines/sparkline-dialog.tsx";

/** Does nothing without a selected object that may be changed. */
function onSelected(act: (visual: VisualObject, argument: string, context: ViewContext) => unknown) {
  return (context: ViewContext, argument: string) => {
    const { selectedId } = visualStore.getState();
    const visual = selectedId === undefined ? undefined : findShownVisual(context, selectedId);
    return visual && !refusesChange(context, visual) && act(visual, argument, context);
  };
}

/** With a text it is set at once; without one, people are asked. */
const titled = (target: TitleTarget) =>
  onSelected((visual, text) => (text ? setChartTitle(visual, target, text) : openChartTitle(visual, target)));

const SPARKLINES = ["line", "column", "stacked"] as const;

export const VISUAL_COMMANDS: CommandHandlers = {
  "chart-insert": insertChart,
  "recommended-charts-open": openRecommendedCharts,
  "shape-insert": insertShapeHere,
  "text-box-insert": (context) => insertTextBox(context),
  "picture-insert": insertPictureFromFile,
  "screenshot-open": openScreenshotDialog,
  "icons-open": async (context) => (await import("../pictures/icon-dialog.tsx")).openIconDialog(context),
  "equation-open": async (context) => (await import("../equations/equation-dialog.tsx")).openEquationDialog(context),
  "sparkline-open": (context, type) =>
    context.lazyWorkbookRef.current
      ? openSparklineDialog(undefined, isOneOf(type, SPARKLINES) ? type : "line")
      : setMessage(t.appShapeNeedsFile()),
  "chart-select-data": onSelected((visual) => visual.chart && openChartData(visual)),
  "chart-format-pane": onSelected((visual) => visual.chart && openChartFormat(visual)),
  "chart-element-title": titled("title"),
  "chart-element-axis-cat": titled("axis-category"),
  "chart-element-axis-val": titled("axis-value"),
  "chart-type": onSelected((visual, chartType, context) => {
    if (isOneOf(chartType, EDITABLE_KINDS)) editChart(context, visual, { chartType });
  }),
  "chart-legend": onSelected((visual, side, context) => {
    const legend = legendSchema.safeParse(side).data;
    if (legend) editChart(context, visual, { legend });
  }),
  "chart-labels": onSelected((visual, kind, context) => {
    const dataLabels = dataLabelsSchema.safeParse(kind).data;
    if (dataLabels) editChart(context, visual, { dataLabels });
  }),
  "chart-gridlines": onSelected((visual, _, context) =>
    editChart(context, visual, { gridlines: !(visual.chart?.gridlines ?? true) }),
  ),
  "visual-edit": onSelected((visual) => openVisualEditor(visual)),
  "visual-delete": onSelected((visual, _, context) => deleteVisual(context, visual)),
};
