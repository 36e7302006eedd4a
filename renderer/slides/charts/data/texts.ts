import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["编辑图表数据", "Edit Chart Data"],
  hint: [
    "第一行是系列名称，第一列是类别。在空白处输入即可添加，也可以粘贴表格中的区域。",
    "The first row names the series, the first column the categories. Type in a blank cell to add more, or paste a range.",
  ],
  hintScatter: [
    "第一行是系列名称，第一列是 X 值。",
    "The first row names the series, the first column holds the X values.",
  ],
  insertRow: ["插入行", "Insert Row"],
  insertSeries: ["插入系列", "Insert Series"],
  deleteRow: ["删除行", "Delete Row"],
  deleteSeries: ["删除系列", "Delete Series"],
  notANumber: ["单元格 {cell} 不是数字。", "Cell {cell} is not a number."],
  empty: ["至少需要一个类别和一个系列。", "A chart needs at least one category and one series."],
});
