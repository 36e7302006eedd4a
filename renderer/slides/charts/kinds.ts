/** The kinds of chart that can be made, in the order in which they are offered. */
import type { ChartKind } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

export const KIND_NAMES: Readonly<Record<ChartKind, () => string>> = defineMessages({
  bar: ["簇状柱形图", "Clustered column"],
  barStacked: ["堆积柱形图", "Stacked column"],
  barPercentStacked: ["百分比堆积柱形图", "100% stacked column"],
  bar3D: ["三维柱形图", "3-D column"],
  barH: ["条形图", "Bar"],
  line: ["折线图", "Line"],
  area: ["面积图", "Area"],
  comboBarLine: ["柱形与折线组合图", "Column and line"],
  scatter: ["散点图", "Scatter"],
  radar: ["雷达图", "Radar"],
  pie: ["饼图", "Pie"],
  pie3D: ["三维饼图", "3-D pie"],
  doughnut: ["圆环图", "Doughnut"],
});

export const isChartKind = (name: string): name is ChartKind => Object.hasOwn(KIND_NAMES, name);

export const CHART_KINDS = Object.keys(KIND_NAMES).filter(isChartKind);

/** Pies and doughnuts have no axes, and are coloured by category rather than by series. */
export const isPie = (kind: ChartKind) => kind === "pie" || kind === "pie3D" || kind === "doughnut";

export const hasBars = (kind: ChartKind) => kind.startsWith("bar") || kind === "comboBarLine";
