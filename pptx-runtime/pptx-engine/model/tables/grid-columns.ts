import type { TableCellModel } from "../records/elements.ts";

/**
 * The grid column at which each cell of a row starts. The columns that a cell spans are usually present as merged
 * cells, each of which takes one column itself, but some producers leave them out.
 */
export function tableRowGridCols(cells: readonly Pick<TableCellModel, "gridSpan" | "merged">[]): number[] {
  let column = 0;
  return cells.map(({ gridSpan = 1 }, index) => {
    const start = column;
    const covered = cells.slice(index + 1, index + gridSpan);
    const coveredArePresent = covered.length === gridSpan - 1 && covered.every((cell) => cell.merged);
    column += coveredArePresent ? 1 : gridSpan;
    return start;
  });
}
