import type { TableCellModel } from "../records/elements.ts";

/**
 * The grid column at which each cell of a row starts. The columns that a cell spans are usually present as merged
 * cells, each of which takes one column itself, but some producers leave them out.
 */
export function tableRowGridCols(cells: readonly Pick<TableCellModel, "gridSpan" | "merged">[]): number[] {
  let column = 0;
  let nextUnmerged = 0;
  return cells.map(({ gridSpan = 1 }, index) => {
    const start = column;
    nextUnmerged = Math.max(nextUnmerged, index + 1);
    while (cells[nextUnmerged]?.merged) nextUnmerged++;
    const coveredArePresent = index + gridSpan <= nextUnmerged;
    column += coveredArePresent ? 1 : gridSpan;
    return start;
  });
}
