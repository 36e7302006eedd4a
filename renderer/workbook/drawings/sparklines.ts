import { areaAddress, type CellArea, cellAddress } from "../../../shared/workbook/index.ts";
import { changeSparklines } from "../journal/index.ts";
import { areaOf, cellAt, changeJournal, type Executors, sheetOf, sizeOf } from "../plans/index.ts";

const MAX_SPARKLINES = 200;

/** The areas for the sparklines: one for each row of the data, or a single one if the data are one column. */
function linesOf(data: CellArea): CellArea[] {
  const { rows, columns } = sizeOf(data);
  if (columns === 1) return [data];
  return Array.from({ length: rows }, (_, at) => ({
    ...data,
    startRow: data.startRow + at,
    endRow: data.startRow + at,
  }));
}

export const SPARKLINE_EXECUTORS = {
  add_sparkline(target, { sheetId, type, dataRange, targetCell, color }) {
    const sheetName = sheetOf(target, sheetId).getSheetName().replaceAll("'", "''");
    const data = areaOf(dataRange);
    const first = targetCell === undefined ? { row: data.startRow, column: data.endColumn + 1 } : cellAt(targetCell);
    const lines = linesOf(data);
    if (lines.length > MAX_SPARKLINES)
      throw new Error(
        `${dataRange} would give ${lines.length} sparklines; at most ${MAX_SPARKLINES} can be added at once.`,
      );
    const isInside = (row: number) =>
      row >= data.startRow && row <= data.endRow && first.column >= data.startColumn && first.column <= data.endColumn;
    if (lines.some((_, at) => isInside(first.row + at)))
      throw new Error("A sparkline can't stand in the cells that it shows — choose a targetCell outside dataRange.");
    const cells = lines.map((line, at) => ({
      cell: cellAddress(first.row + at, first.column),
      sourceRef: `'${sheetName}'!${areaAddress(line)}`,
    }));
    const change = { type, ...(color !== undefined && { color }), cells };
    changeJournal(target, changeSparklines(target.state, sheetId, [change]));
    target.refreshVisuals();
  },
} satisfies Partial<Executors>;
