import type { TableCellModel } from "../records/elements.ts";

/**
 * The grid column in which each cell of a row starts. Usually, the columns that a cell spans also have merged cells,
 * which take one column each, but some programs omit them.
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
