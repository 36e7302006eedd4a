/** The commands for charts, pictures and shapes: groups of the insert tab, and the tab for a selected chart. */
import { isOneOf } from "../../../../shared/index.ts";
import { dataLabelsSchema, legendSchema } from "../../../../shared/workbook/index.ts";
import { SHAPE_NAMES } from "../../../shape-names/index.ts";
import { defineMessages, type IconName, type RibbonGroup, type RibbonTab } from "../../../ui-kit/index.ts";
import { type ChartKind, EDITABLE_KINDS } from "../../drawings/index.ts";
import { setMessage } from "../../view/index.ts";
import {
  CHART_NAMES,
  canCombine,
  combineChart,
  deleteVisual,
  editChart,
  insertChart,
  insertPictureFromFile,
  insertShapeHere,
  insertTextBox,
  LABEL_NAMES,
  LEGEND_NAMES,
  onSelectedVisual,
  openChartData,
  openChartFormat,
  openChartTitle,
  openEquationDialog,
  openIconDialog,
  openRecommendedCharts,
  openScreenshotDialog,
  openSparklineDialog,
  SHAPE_GALLERY,
  ShapeGalleryIcon,
  setChartTitle,
} from "../../visuals/index.ts";
import { controlFor, defineAction, defineCommand, send } from "../command.ts";
import { hasFile, hasVisual, hasWorkbook, type RibbonState } from "../state.ts";

const t = defineMessages({
  illustrations: ["插图", "Illustrations"],
  picture: ["图片", "Picture"],
  pictureHint: ["从文件插入图片", "Insert a picture from a file"],
  shapes: ["形状", "Shapes"],
  icons: ["图标", "Icons"],
  screenshot: ["屏幕截图", "Screenshot"],
  charts: ["图表", "Charts"],
  recommended: ["推荐的图表", "Recommended charts"],
  more: ["其他图表", "More charts"],
  sparklines: ["迷你图", "Sparklines"],
  sparkLine: ["折线", "Line"],
  sparkColumn: ["柱形", "Column"],
  sparkStacked: ["盈亏", "Win/loss"],
  text: ["文本", "Text"],
  textBox: ["文本框", "Text box"],
  equation: ["公式", "Equation"],
  needsFile: ["请先打开一个工作簿文件", "Open a workbook file first"],
  chartTab: ["图表", "Chart"],
  data: ["数据", "Data"],
  selectData: ["选择数据", "Select data"],
  changeType: ["更改类型", "Change type"],
  elements: ["图表元素", "Elements"],
  title: ["标题", "Title"],
  axisTitles: ["坐标轴标题", "Axis titles"],
  categoryAxis: ["类别轴标题…", "Category axis…"],
  valueAxis: ["数值轴标题…", "Value axis…"],
  legend: ["图例", "Legend"],
  labels: ["数据标签", "Data labels"],
  gridlines: ["网格线", "Gridlines"],
  format: ["格式", "Format"],
  formatChart: ["设置格式", "Format chart"],
  delete: ["删除", "Delete"],
});

type Group = RibbonGroup<RibbonState>;

const onFile = { enabled: hasFile, whyUnavailable: t.needsFile } as const;

const insertShape = defineAction("shape-insert", insertShapeHere);

const ILLUSTRATIONS_GROUP: Group = {
  id: "illustrations",
  label: t.illustrations,
  icon: "image",
  items: [
    defineCommand("picture-insert", {
      label: t.picture,
      icon: "image",
      description: t.pictureHint,
      ...onFile,
      run: insertPictureFromFile,
    }),
    {
      kind: "gallery",
      label: t.shapes,
      icon: "shapes",
      ...onFile,
      columns: 10,
      itemWidth: 28,
      itemHeight: 28,
      sections: () =>
        SHAPE_GALLERY.map(({ title, shapes }) => ({
          title,
          items: shapes.map((prst) => ({
            id: prst,
            label: SHAPE_NAMES[prst],
            preview: <ShapeGalleryIcon prst={prst} />,
          })),
        })),
      pick: (prst) => send(insertShape, prst),
    },
    {
      kind: "stack",
      items: [
        defineCommand("icons-open", { label: t.icons, icon: "icons", ...onFile, run: openIconDialog }),
        defineCommand("screenshot-open", {
          label: t.screenshot,
          icon: "camera",
          ...onFile,
          run: openScreenshotDialog,
        }),
      ],
    },
  ],
};

const newChart = defineAction("chart-insert", insertChart);
const chart = (choice: ChartKind, icon: IconName) =>
  controlFor(newChart, { enabled: hasWorkbook, choice, label: CHART_NAMES[choice], icon });

const CHARTS_GROUP: Group = {
  id: "charts",
  label: t.charts,
  icon: "chart",
  items: [
    defineCommand("recommended-charts-open", {
      label: t.recommended,
      icon: "magic",
      ...onFile,
      run: openRecommendedCharts,
    }),
    { kind: "stack", items: [chart("column", "chart"), chart("line", "lineChart"), chart("pie", "pieChart")] },
    { kind: "stack", items: [chart("bar", "barChart"), chart("area", "areaChart"), chart("scatter", "scatterChart")] },
    {
      kind: "menu",
      label: t.more,
      icon: "comboChart",
      items: [chart("doughnut", "pieChart"), chart("radar", "radarChart"), chart("combo", "comboChart")],
    },
  ],
};

const SPARKLINES = ["line", "column", "stacked"] as const;
const newSparklines = defineAction("sparkline-open", (context, type) =>
  context.lazyWorkbookRef.current
    ? openSparklineDialog(undefined, isOneOf(type, SPARKLINES) ? type : "line")
    : setMessage(t.needsFile()),
);

const SPARKLINES_GROUP: Group = {
  id: "sparklines",
  label: t.sparklines,
  icon: "lineChart",
  items: [
    {
      kind: "stack",
      items: [
        controlFor(newSparklines, { choice: "line", label: t.sparkLine, icon: "lineChart", ...onFile }),
        controlFor(newSparklines, { choice: "column", label: t.sparkColumn, icon: "chart", ...onFile }),
        controlFor(newSparklines, { choice: "stacked", label: t.sparkStacked, icon: "barChart", ...onFile }),
      ],
    },
  ],
};

const TEXT_GROUP: Group = {
  id: "text",
  label: t.text,
  icon: "textBox",
  items: [
    defineCommand("text-box-insert", {
      label: t.textBox,
      icon: "textBox",
      ...onFile,
      run: (context) => insertTextBox(context),
    }),
    defineCommand("equation-open", { label: t.equation, icon: "equation", ...onFile, run: openEquationDialog }),
  ],
};

/** The groups in their order in the insert tab. */
export const VISUAL_GROUPS: readonly Group[] = [ILLUSTRATIONS_GROUP, CHARTS_GROUP, SPARKLINES_GROUP, TEXT_GROUP];

const chartOf = (state: RibbonState) => state.selectedVisual?.chart;
const setChartType = defineAction(
  "chart-type",
  onSelectedVisual((visual, chartType, context) => {
    if (chartType === "combo") combineChart(context, visual);
    if (isOneOf(chartType, EDITABLE_KINDS)) editChart(context, visual, { chartType });
  }),
);
export const CHART_TYPES = [
  ...EDITABLE_KINDS.map((choice) =>
    controlFor(setChartType, { enabled: hasVisual, choice, label: CHART_NAMES[choice] }),
  ),
  controlFor(setChartType, {
    enabled: hasVisual,
    hidden: ({ host, selectedVisual }) =>
      host !== null && selectedVisual !== null && !canCombine(host.commandContext(), selectedVisual),
    choice: "combo",
    label: CHART_NAMES.combo,
  }),
];
const setLegend = defineAction(
  "chart-legend",
  onSelectedVisual((visual, side, context) => {
    const legend = legendSchema.safeParse(side).data;
    if (legend) editChart(context, visual, { legend });
  }),
);
const LABELS = ["none", "value", "percent"] as const;
const setLabels = defineAction(
  "chart-labels",
  onSelectedVisual((visual, kind, context) => {
    const dataLabels = dataLabelsSchema.safeParse(kind).data;
    if (dataLabels) editChart(context, visual, { dataLabels });
  }),
);

export const selectData = defineCommand("chart-select-data", {
  enabled: hasVisual,
  label: t.selectData,
  icon: "data",
  run: onSelectedVisual((visual) => visual.chart && openChartData(visual)),
});
export const formatChart = defineCommand("chart-format-pane", {
  enabled: hasVisual,
  label: t.formatChart,
  icon: "settings",
  run: onSelectedVisual((visual) => visual.chart && openChartFormat(visual)),
});
/** Sets a chart's title, or opens its dialog if the command has no text. */
const titled = (target: Parameters<typeof openChartTitle>[1]) =>
  onSelectedVisual((visual, text) => (text ? setChartTitle(visual, target, text) : openChartTitle(visual, target)));
export const editTitle = defineCommand("chart-element-title", {
  enabled: hasVisual,
  label: t.title,
  icon: "heading",
  run: titled("title"),
});
export const removeVisual = defineCommand("visual-delete", {
  enabled: hasVisual,
  label: t.delete,
  icon: "delete",
  danger: true,
  run: onSelectedVisual((visual, _, context) => deleteVisual(context, visual)),
});

export const CHART_TAB: RibbonTab<RibbonState> = {
  id: "chart",
  label: t.chartTab,
  when: (state) => chartOf(state) !== undefined,
  groups: [
    {
      id: "chart-data",
      label: t.data,
      icon: "data",
      items: [
        selectData,
        {
          kind: "menu",
          label: t.changeType,
          icon: "chart",
          items: CHART_TYPES,
        },
      ],
    },
    {
      id: "chart-elements",
      label: t.elements,
      icon: "layers",
      items: [
        editTitle,
        {
          kind: "menu",
          label: t.axisTitles,
          icon: "ruler",
          items: [
            defineCommand("chart-element-axis-cat", {
              enabled: hasVisual,
              label: t.categoryAxis,
              run: titled("axis-category"),
            }),
            defineCommand("chart-element-axis-val", {
              enabled: hasVisual,
              label: t.valueAxis,
              run: titled("axis-value"),
            }),
          ],
        },
        {
          kind: "menu",
          label: t.legend,
          icon: "list",
          items: Object.entries(LEGEND_NAMES).map(([choice, label]) =>
            controlFor(setLegend, {
              enabled: hasVisual,
              choice,
              label,
              checked: (state) => (chartOf(state)?.legend ?? "none") === choice,
            }),
          ),
        },
        {
          kind: "menu",
          label: t.labels,
          icon: "tag",
          items: LABELS.map((choice) =>
            controlFor(setLabels, {
              enabled: hasVisual,
              choice,
              label: LABEL_NAMES[choice],
              checked: (state) => (chartOf(state)?.dataLabels ?? "none") === choice,
            }),
          ),
        },
        defineCommand("chart-gridlines", {
          enabled: hasVisual,
          label: t.gridlines,
          icon: "grid",
          checked: (state) => chartOf(state)?.gridlines ?? true,
          run: onSelectedVisual((visual, _, context) =>
            editChart(context, visual, { gridlines: !(visual.chart?.gridlines ?? true) }),
          ),
        }),
      ],
    },
    {
      id: "chart-format",
      label: t.format,
      icon: "settings",
      items: [formatChart, removeVisual],
    },
  ],
};
