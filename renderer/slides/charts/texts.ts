import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  chart: ["图表", "Chart"],
  insertChart: ["插入图表", "Insert Chart"],
  ribbonChangeChartType: ["更改图表类型", "Change Chart Type"],
  type: ["类型", "Type"],
  appStatusChartInserted: ["已插入图表，双击可编辑数据", "Inserted a chart. Double-click it to edit its data"],

  data: ["数据", "Data"],
  editData: ["编辑数据", "Edit Data"],
  switchRowCol: ["切换行/列", "Switch Row/Column"],

  elements: ["图表元素", "Chart Elements"],
  titles: ["标题", "Titles"],
  title: ["图表标题", "Chart title"],
  catAxisTitle: ["类别轴标题", "Category axis title"],
  valAxisTitle: ["数值轴标题", "Value axis title"],
  noTitle: ["留空则不显示", "Leave empty for none"],
  legend: ["图例", "Legend"],
  dataLabels: ["数据标签", "Data Labels"],
  gridlines: ["网格线", "Gridlines"],
  gapWidth: ["分类间距", "Gap Width"],

  colors: ["颜色", "Colors"],
  changeColors: ["更改颜色", "Change Colors"],
  colorful: ["彩色 {n}", "Colorful {n}"],
  monochrome: ["单色 {n}", "Monochromatic {n}"],
  pointColors: ["数据点颜色", "Point Colors"],
  series: ["系列", "Series"],
  automatic: ["自动", "Automatic"],

  inGroup: ["组合中的图表需先取消组合", "Ungroup the chart first"],
  unknownKind: ["这种图表只能查看，不能编辑", "This kind of chart can be shown but not edited"],
  notForKind: ["不适用于这种图表", "Not available for this kind of chart"],
  refused: ["无法对此图表进行这项更改", "This chart can't be changed that way"],
  rebuildTitle: ["编辑此图表？", "Edit this chart?"],
  rebuildMessage: [
    "此图表由其他程序创建。编辑会按数据重新生成图表，部分原有格式和数据表中的其他内容将不再保留；可以撤销。",
    "Another program made this chart. Editing builds it anew from its data: some of its formatting, and whatever else its workbook holds, will be lost. You can undo this.",
  ],
  rebuild: ["继续编辑", "Edit anyway"],
});
