import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  title: ["分类汇总", "Subtotal"],
  note: [
    "在每一组数据下面插入汇总行。请先按分类字段排序，让同类的行排在一起。",
    "Puts a total below each group of rows. Sort by the field first, so that rows of a group stand together.",
  ],
  groupBy: ["分类字段", "At each change in"],
  function: ["汇总方式", "Use function"],
  columns: ["汇总项", "Add subtotal to"],
  removeAll: ["全部删除", "Remove All"],
  sum: ["求和", "Sum"],
  count: ["计数", "Count"],
  average: ["平均值", "Average"],
  max: ["最大值", "Maximum"],
  min: ["最小值", "Minimum"],
  sumOf: ["{group} 汇总", "{group} Total"],
  countOf: ["{group} 计数", "{group} Count"],
  averageOf: ["{group} 平均值", "{group} Average"],
  maxOf: ["{group} 最大值", "{group} Max"],
  minOf: ["{group} 最小值", "{group} Min"],
  total: ["总计", "Grand Total"],
  columnNamed: ["{col} 列", "Column {col}"],
  needsData: [
    "请先选择一块带标题的数据，至少要有标题和一行内容。",
    "Select data with headers and at least one row below them first.",
  ],
  needsTotals: ["这里还没有分类汇总。请先插入汇总行。", "There are no subtotals here yet. Insert them first."],
  inTable: [
    "表格里不能插入分类汇总。请先把表格转换为区域。",
    "Subtotals can't be put into a table. Convert it to a range first.",
  ],
  tooManyGroups: [
    "这样会插入 {count} 个汇总行，最多只能有 {most} 个。请先按分类字段排序。",
    "This would insert {count} totals, and there can be {most} at most. Sort by the field first.",
  ],
  inserted: ["已插入 {count} 个汇总行。", "Inserted totals: {count}."],
  removed: ["删除了 {count} 个汇总行。", "Removed totals: {count}."],
});
