import { defineMessages } from "../../../ui-kit/index.ts";

export const t = defineMessages({
  appConsolidateMaxMinLabels: [
    "按标签合并时不能用最大值或最小值。",
    "Maximum and minimum can't be used when consolidating by labels.",
  ],
  appConsolidateLabelNeedsCols: [
    "按标签合并时，每个区域至少要有两列。",
    "To consolidate by labels, each range needs at least two columns.",
  ],
  appConsolidateNoLabels: ["所选区域的首列没有标签。", "The first columns hold no labels."],
  title: ["合并计算", "Consolidate"],
  function: ["函数", "Function"],
  sum: ["求和", "Sum"],
  count: ["计数", "Count"],
  average: ["平均值", "Average"],
  max: ["最大值", "Maximum"],
  min: ["最小值", "Minimum"],
  reference: ["引用位置", "Reference"],
  referenceHint: ["例如 一月!A1:C10", "Such as January!A1:C10"],
  add: ["添加", "Add"],
  ranges: ["所有引用位置（每行一个）", "All references (one on each line)"],
  byLabels: ["按首列的标签合并", "By the labels in the first column"],
  destination: ["结果从 {cell} 开始写入。", "The result starts at {cell}."],
  invalidRange: ["“{range}”不是有效的区域。", '"{range}" is not a valid range.'],
  unread: ["未能读取“{range}”首列的标签。", 'The labels in the first column of "{range}" could not be read.'],
  overlaps: [
    "结果会盖住引用的区域，请先选择别处的单元格。",
    "The result would cover its sources. Select another cell first.",
  ],
  done: ["合并结果已写入 {cell}。", "The result is at {cell}."],
});
