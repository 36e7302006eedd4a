/** Which cells of a block are which part of a chart. */
import type { CellArea, CellScalar } from "../../../shared/workbook/index.ts";
import { type ChartLayout, columnArea, detectChartSeries, headerArea } from "./chart-series.ts";
import { type FormatAt, withDateLabels } from "./date-labels.ts";
import { type MarkedLines, onlyMarked } from "./marked-lines.ts";

export interface ChartBlock {
  readonly area: CellArea;
  /** Of the whole area. */
  readonly values: readonly (readonly CellScalar[])[];
  readonly marked?: MarkedLines | undefined;
}

interface Reading {
  readonly isScatter: boolean;
  readonly formatAt: FormatAt;
  readonly date1904?: boolean | undefined;
  readonly known?: Partial<ChartLayout>;
}

/** Absent when the cells hold nothing that can be drawn. */
export function chartCells({ area, values, marked }: ChartBlock, { isScatter, formatAt, date1904, known }: Reading) {
  // The points of a scatter chart need numbers to stand at.
  const labelled = isScatter ? values : withDateLabels(values, area, formatAt, date1904);
  const data = detectChartSeries(onlyMarked(labelled, marked), {
    numericCategoryColumn: isScatter,
    ...known,
    ...(marked && { byRow: marked.byRow }),
  });
  if (!data) return undefined;
  const series = data.series.map(({ column, ...one }) => {
    const line = marked?.lines[column] ?? column;
    return { ...one, cells: columnArea(area, data, line), header: headerArea(area, data, line) };
  });
  return { ...data, series, labels: columnArea(area, data, 0) };
}
