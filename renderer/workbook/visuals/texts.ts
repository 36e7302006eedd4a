import { defineMessages } from "../../ui-kit/index.ts";
import type { ChartKind } from "../drawings/index.ts";

export const CHART_NAMES: Readonly<Record<ChartKind, () => string>> = defineMessages({
  column: ["柱形图", "Column"],
  bar: ["条形图", "Bar"],
  line: ["折线图", "Line"],
  area: ["面积图", "Area"],
  pie: ["饼图", "Pie"],
  doughnut: ["圆环图", "Doughnut"],
  scatter: ["散点图", "Scatter"],
  radar: ["雷达图", "Radar"],
  combo: ["组合图", "Combo"],
});

/** The positions of a legend. */
export const LEGEND_NAMES = defineMessages({
  none: ["无", "None"],
  right: ["右侧", "Right"],
  bottom: ["底部", "Bottom"],
  top: ["顶部", "Top"],
  left: ["左侧", "Left"],
});

/** What data labels can show. */
export const LABEL_NAMES = defineMessages({
  none: ["无", "None"],
  value: ["值", "Value"],
  percent: ["百分比", "Percent"],
  "category-percent": ["类别和百分比", "Category and percent"],
});

export const t = defineMessages({
  appChartArea: ["图表区", "Chart area"],
  appChartTitleEl: ["图表标题", "Chart title"],
  appLegendEl: ["图例", "Legend"],
  appValueAxis: ["数值轴", "Value axis"],
  appCategoryAxis: ["类别轴", "Category axis"],
  appSeriesQuoted: ["系列“{name}”", "Series “{name}”"],
  appDataPointQuoted: ["数据点“{name}”", "Point “{name}”"],
  appMoreSeries: ["另有 {n} 个系列", "{n} more series"],
  moreSlices: ["另有 {n} 项", "{n} more"],
  chart: ["图表", "Chart"],
  picture: ["图片", "Picture"],
  shape: ["形状", "Shape"],
  needsTwoSeries: ["组合图至少要有两个系列", "A combo chart needs at least two series"],
  objectNotCopied: ["这个对象不能复制", "This object can't be copied"],
  appShapeNotEditable: [
    "{id} 是文件中原有的形状，不能编辑其内容",
    "{id} is a shape of the file, whose content can't be edited",
  ],
  appAuto: ["自动", "Auto"],
  appGroupSparklines: ["迷你图", "Sparklines"],
  appWorkbookImageAlt: ["工作簿中的图片", "Picture in the workbook"],
  appImageLoading: ["正在加载图片…", "Loading picture…"],
  appImageUnavailable: ["无法显示图片", "The picture can't be shown"],
  appSelectDataRangeFirst: ["请先选择数据区域", "Select a range of data first"],
  appSelectCellFirst: ["请先选择一个单元格", "Select a cell first"],
  appChartNeedsNumericColumn: ["请选择至少含有一列数字的区域", "Select a range with at least one column of numbers"],
  rangeUnreadable: [
    "无法识别“{range}”：请输入一个区域，例如 Sheet1!B2:B9",
    "“{range}” is no range, such as Sheet1!B2:B9",
  ],
  rangesApart: ["多个区域须位于相同的行或相同的列", "Several ranges must have the same rows or the same columns"],
  appUnsupportedChartType: ["不支持图表类型：{kind}", "This type of chart is not supported: {kind}"],
  appChartInsertFailed: ["无法插入图表", "The chart could not be inserted"],
  appChartInsertedDemo: ["已插入图表", "Chart inserted"],
  appShapeInserted: ["已插入形状", "Shape inserted"],
  appTextBoxInserted: ["已插入文本框", "Text box inserted"],
  appPictureInserted: ["已插入图片", "Picture inserted"],
  appShapeNeedsFile: ["请先保存或打开一个工作簿文件", "Open a workbook file first"],
  appPictureNeedsFile: ["请先打开一个工作簿文件，再插入图片", "Open a workbook file before you insert a picture"],
  appPictureTooLarge: ["图片不能超过 20 MB", "A picture can have 20 MB at most"],
  appPictureBadType: ["只能插入 PNG、JPEG 或 GIF 图片", "Only PNG, JPEG and GIF pictures can be inserted"],
  appPictureFailed: ["无法插入图片", "The picture could not be inserted"],
});
