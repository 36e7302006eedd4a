import { defineMessages } from "../../ui-kit/index.ts";

/** What the ribbon and the pane both say. */
export const t = defineMessages({
  fill: ["填充", "Fill"],
  noFill: ["无填充", "No fill"],
  line: ["线条", "Line"],
  noLine: ["无线条", "No line"],
  effects: ["效果", "Effects"],
  shadow: ["阴影", "Shadow"],
  glow: ["发光", "Glow"],
  reflection: ["映像", "Reflection"],
  softEdge: ["柔化边缘", "Soft edges"],
  none: ["无", "None"],
  color: ["颜色", "Colour"],
  transparency: ["透明度", "Transparency"],
  size: ["大小", "Size"],
  width: ["宽度", "Width"],
  height: ["高度", "Height"],
  dash: ["虚线", "Dashes"],
  pt: ["磅", "pt"],
  points: ["{n} 磅", "{n} pt"],
  cm: ["厘米", "cm"],
  selectShape: ["请先选择形状", "Select a shape first"],
  notInMaster: ["母版视图中不可用", "Not available in the master view"],
  nested: [
    "嵌套组合中的对象需先取消外层组合才能设置格式",
    "Ungroup the outer group to format what a nested group holds",
  ],
});
