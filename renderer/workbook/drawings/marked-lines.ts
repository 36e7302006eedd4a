/** Cells marked with Ctrl for one chart: columns beside each other, or rows, with others between them. */
import type { CellArea } from "../../../shared/workbook/index.ts";

export interface MarkedLines {
  readonly byRow: boolean;
  /** Counted from the first. */
  readonly lines: readonly number[];
}

/** Absent for a single area, and for several that don't line up. */
export function markedLines(areas: readonly CellArea[]): MarkedLines | undefined {
  const isSame = (...edges: readonly (keyof CellArea)[]) =>
    areas.every((area) => edges.every((edge) => area[edge] === areas[0]?.[edge]));
  const byRow = isSame("startColumn", "endColumn");
  if (areas.length < 2 || byRow === isSame("startRow", "endRow")) return undefined;
  const marked = areas.flatMap(({ startRow, endRow, startColumn, endColumn }) => {
    const [first, last] = byRow ? [startRow, endRow] : [startColumn, endColumn];
    return Array.from({ length: last - first + 1 }, (_, at) => first + at);
  });
  const lines = [...new Set(marked)].sort((a, b) => a - b);
  return { byRow, lines: lines.map((line) => line - (lines[0] ?? 0)) };
}

/** The block without what lies between the marked lines. */
export function onlyMarked<Cell>(
  block: readonly (readonly Cell[])[],
  marked: MarkedLines | undefined,
): readonly (readonly Cell[])[] {
  if (!marked) return block;
  const isMarked = (_: unknown, line: number) => marked.lines.includes(line);
  return marked.byRow ? block.filter(isMarked) : block.map((row) => row.filter(isMarked));
}
