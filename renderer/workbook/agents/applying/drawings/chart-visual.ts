import type {
  CellArea,
  CellScalar,
  ChartSeries,
  ChartSummary,
  DrawingAnchor,
  VisualObject,
  WorkbookOperationOf,
} from "../../../../../shared/workbook/index.ts";
import { absoluteReference, columnArea, detectChartSeries } from "./chart-series.ts";

export type ChartKind = WorkbookOperationOf<"add_chart">["chartType"];

/** As files name their plots. */
const PLOTS: Readonly<Record<ChartKind, Pick<ChartSummary, "chartTypes" | "barDirection">>> = {
  column: { chartTypes: ["barChart"], barDirection: "col" },
  bar: { chartTypes: ["barChart"], barDirection: "bar" },
  line: { chartTypes: ["lineChart"] },
  area: { chartTypes: ["areaChart"] },
  pie: { chartTypes: ["pieChart"] },
  doughnut: { chartTypes: ["doughnutChart"] },
  scatter: { chartTypes: ["scatterChart"] },
  radar: { chartTypes: ["radarChart"] },
  combo: { chartTypes: ["barChart", "lineChart"], barDirection: "col" },
};

export function plotsOfKind(kind: ChartKind): Pick<ChartSummary, "chartTypes" | "barDirection"> {
  return PLOTS[kind];
}

const FRAME = { rows: 15, columns: 8 } as const;

export function frameAt(row: number, column: number, rows: number, columns: number): DrawingAnchor {
  return {
    fromRow: row,
    fromColumn: column,
    fromRowOffset: 0,
    fromColumnOffset: 0,
    toRow: row + rows,
    toColumn: column + columns,
    toRowOffset: 0,
    toColumnOffset: 0,
  };
}

export interface NewChartVisual {
  readonly id: string;
  readonly sheetId: string;
  readonly sheetName: string;
  readonly chartType: ChartKind;
  readonly area: CellArea;
  readonly values: readonly (readonly CellScalar[])[];
  readonly title?: string;
  readonly anchorCell?: { readonly row: number; readonly column: number };
}

/** Absent when the cells hold nothing that can be drawn. */
export function buildChartVisual(chart: NewChartVisual): VisualObject | undefined {
  const { id, sheetId, sheetName, chartType, area, title } = chart;
  // The points of a scatter chart need numbers to stand at.
  const data = detectChartSeries(chart.values, { numericCategoryColumn: chartType === "scatter" });
  if (!data) return undefined;
  const refOf = (column: number) => absoluteReference(sheetName, columnArea(area, data, column));
  const series = data.series.map(
    ({ name, values, column }): ChartSeries => ({
      name,
      values: [...values],
      valuesRef: refOf(column),
      categories: [...data.categories],
      ...(data.hasCategoryColumn && { categoriesRef: refOf(0) }),
    }),
  );
  const { row, column } = chart.anchorCell ?? { row: area.startRow, column: area.endColumn + 2 };
  return {
    id,
    sheetId,
    kind: "chart",
    anchor: frameAt(row, column, FRAME.rows, FRAME.columns),
    chart: {
      ...PLOTS[chartType],
      title: title ?? (series.length === 1 ? (series[0]?.name ?? "") : ""),
      series: chartType === "pie" || chartType === "doughnut" ? series.slice(0, 1) : series,
      legend: "right",
      gridlines: true,
    },
  };
}
