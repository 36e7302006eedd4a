/** Divides a block of cells into the names, categories and values of a chart. */
import { areaAround, type CellArea, type CellScalar, cellArea } from "../../../shared/workbook/index.ts";
import { type ChartLayout, columnArea, detectChartSeries, headerArea } from "./chart-series.ts";
import { type FormatAt, withDateLabels } from "./date-labels.ts";
import { onlySelected, type SelectedLines, selectedAreas } from "./selected-lines.ts";

export interface ChartBlock {
  readonly area: CellArea;
  /** The values of the whole area. */
  readonly values: readonly (readonly CellScalar[])[];
  readonly selected?: SelectedLines | undefined;
}

const ORIGIN = cellArea(0, 0);

interface Reading {
  readonly isScatter: boolean;
  readonly formatAt: FormatAt;
  readonly date1904?: boolean | undefined;
  readonly known?: Partial<ChartLayout>;
}

/**
 * The parts of a chart. Undefined if the cells contain nothing that can be drawn. Cells that were selected separately
 * form several areas.
 */
export function chartCells({ area, values, selected }: ChartBlock, { isScatter, formatAt, date1904, known }: Reading) {
  // In a scatter chart, dates stay numbers, since they are positions on an axis.
  const labelled = isScatter ? values : withDateLabels(values, area, formatAt, date1904);
  const data = detectChartSeries(onlySelected(labelled, selected), { numericCategoryColumn: isScatter, ...known });
  if (!data) return undefined;
  const onSheet = (cells: CellArea) =>
    selectedAreas(cells, selected).map(({ startRow, endRow, startColumn, endColumn }) => ({
      startRow: area.startRow + startRow,
      endRow: area.startRow + endRow,
      startColumn: area.startColumn + startColumn,
      endColumn: area.startColumn + endColumn,
    }));
  const cellsOf = (column: number) => onSheet(columnArea(ORIGIN, data, column));
  const series = data.series.map(({ column, ...one }) => {
    const header = headerArea(ORIGIN, data, column);
    return { ...one, cells: cellsOf(column), header: header && onSheet(header).reduce(areaAround) };
  });
  const first = cellsOf(0);
  const isDated = first.some(({ startRow, endRow, startColumn }) =>
    values
      .slice(startRow - area.startRow, endRow - area.startRow + 1)
      .some((row) => typeof row[startColumn - area.startColumn] === "number"),
  );
  // Dates are unique names, so one column is enough. Columns that were selected separately don't form a single area.
  const names = isScatter || isDated || selected ? data.names.slice(0, 1) : data.names;
  const labels = names.length > 1 ? [[...first, ...cellsOf(names.length - 1)].reduce(areaAround)] : first;
  return { ...data, series, names, labels };
}
