import type { ChartKind, ChartSeries } from "../../../pptx-runtime/contract/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { isPie } from "./kinds.ts";

export interface ChartData {
  categories: string[];
  series: ChartSeries[];
}

const t = defineMessages({
  ribbonSampleQ1: ["第一季度", "Q1"],
  ribbonSampleQ2: ["第二季度", "Q2"],
  ribbonSampleQ3: ["第三季度", "Q3"],
  ribbonSampleQ4: ["第四季度", "Q4"],
  ribbonSampleSales: ["销售额", "Sales"],
  ribbonSampleCost: ["成本", "Cost"],
  ribbonSampleGrowth: ["增长", "Growth"],
  ribbonSampleYValues: ["Y 值", "Y values"],
  ribbonSampleComm: ["沟通", "Communication"],
  ribbonSampleCollab: ["协作", "Collaboration"],
  ribbonSampleExecution: ["执行", "Execution"],
  ribbonSampleInnovation: ["创新", "Innovation"],
  ribbonSampleLeadership: ["领导力", "Leadership"],
  ribbonSampleSeriesN: ["系列 {n}", "Series {n}"],
  ribbonSampleCategoryN: ["类别 {n}", "Category {n}"],
});

const numbered = (...rows: number[][]) =>
  rows.map((values, index) => ({ name: t.ribbonSampleSeriesN({ n: index + 1 }), values }));

/** The data of a new chart, in the page's language. */
export function sampleChartData(kind: ChartKind): ChartData {
  const quarters = [t.ribbonSampleQ1(), t.ribbonSampleQ2(), t.ribbonSampleQ3(), t.ribbonSampleQ4()];
  if (isPie(kind))
    return { categories: quarters, series: [{ name: t.ribbonSampleSales(), values: [8.2, 3.2, 1.4, 1.2] }] };
  switch (kind) {
    case "scatter":
      return {
        categories: ["0.7", "1.8", "2.6", "3.2", "4.5", "5.1"],
        series: [{ name: t.ribbonSampleYValues(), values: [2.7, 3.2, 0.8, 1.2, 1.9, 2.5] }],
      };
    case "comboBarLine":
      return {
        categories: quarters,
        series: [
          { name: t.ribbonSampleSales(), values: [4.3, 2.5, 3.5, 4.5] },
          { name: t.ribbonSampleCost(), values: [2.4, 1.8, 2.6, 2.8] },
          { name: t.ribbonSampleGrowth(), values: [2, 1.2, 2.6, 3.4] },
        ],
      };
    case "radar":
      return {
        categories: [
          t.ribbonSampleComm(),
          t.ribbonSampleCollab(),
          t.ribbonSampleExecution(),
          t.ribbonSampleInnovation(),
          t.ribbonSampleLeadership(),
        ],
        series: numbered([3.5, 4.2, 3, 4.5, 3.8], [4.4, 2.5, 4, 2.8, 3.2]),
      };
    default:
      return {
        categories: [1, 2, 3, 4].map((n) => t.ribbonSampleCategoryN({ n })),
        series: numbered([4.3, 2.5, 3.5, 4.5], [2.4, 4.4, 1.8, 2.8], [2, 2, 3, 5]),
      };
  }
}
