import { defineMessages } from "../../ui-kit/index.ts";

export const t = defineMessages({
  graph: ["推理图", "Inference graph"],
  legend: ["图例", "Legend"],
  citation_node: ["引用节点", "Source"],
  intermediate_node: ["推理节点", "Step"],
  conclusion_node: ["结论节点", "Conclusion"],
  programmer_node: ["编程节点", "Calculation"],
  unnamed: ["未命名节点", "Unnamed node"],
  reference: ["参考文献", "Reference"],
  zoomIn: ["放大", "Zoom in"],
  zoomOut: ["缩小", "Zoom out"],
  fit: ["适应窗口", "Fit to the window"],
});
