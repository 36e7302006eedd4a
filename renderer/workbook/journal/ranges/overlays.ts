/** Rectangles laid over each other, as bands of rows in which each stretch of columns has one value. */
import type { CellArea } from "../../../../shared/workbook/index.ts";

export interface WeightedArea<Value> extends CellArea {
  readonly value: Value;
}

export interface OverlaySegment<Value> {
  readonly startColumn: number;
  readonly endColumn: number;
  readonly value: Value;
  /** The rectangle's place in the list. */
  readonly priority: number;
}

export interface OverlayBand<Value> {
  readonly startRow: number;
  readonly endRow: number;
  readonly segments: readonly OverlaySegment<Value>[];
}

interface Ranked<Value> extends WeightedArea<Value> {
  readonly priority: number;
}

const edgesOf = (spans: readonly (readonly [first: number, last: number])[]) =>
  [...new Set(spans.flatMap(([first, last]) => [first, last + 1]))].sort((a, b) => a - b);

function segmentsOf<Value>(active: readonly Ranked<Value>[]): OverlaySegment<Value>[] {
  const edges = edgesOf(active.map(({ startColumn, endColumn }) => [startColumn, endColumn]));
  const segments: OverlaySegment<Value>[] = [];
  for (const [at, startColumn] of edges.entries()) {
    const endColumn = (edges[at + 1] ?? 0) - 1;
    // The rectangles are in the order of their precedence.
    const top = active.find((area) => area.startColumn <= startColumn && area.endColumn >= endColumn);
    if (!top || endColumn < startColumn) continue;
    const last = segments.at(-1);
    if (last?.priority === top.priority && last.endColumn === startColumn - 1)
      segments[segments.length - 1] = { ...last, endColumn };
    else segments.push({ startColumn, endColumn, value: top.value, priority: top.priority });
  }
  return segments;
}

const isSame = <Value>(some: readonly OverlaySegment<Value>[], others: readonly OverlaySegment<Value>[]) =>
  some.length === others.length &&
  some.every((one, at) => {
    const other = others[at];
    return (
      one.priority === other?.priority && one.startColumn === other.startColumn && one.endColumn === other.endColumn
    );
  });

/** What is seen of the rectangles within the window. The first of the list lies on top. */
export function overlayRectangles<Value>(
  areas: readonly WeightedArea<Value>[],
  window: CellArea,
): OverlayBand<Value>[] {
  const clipped = areas
    .map(
      (area, priority): Ranked<Value> => ({
        value: area.value,
        priority,
        startRow: Math.max(area.startRow, window.startRow),
        endRow: Math.min(area.endRow, window.endRow),
        startColumn: Math.max(area.startColumn, window.startColumn),
        endColumn: Math.min(area.endColumn, window.endColumn),
      }),
    )
    .filter(({ startRow, endRow, startColumn, endColumn }) => startRow <= endRow && startColumn <= endColumn);
  const edges = edgesOf(clipped.map(({ startRow, endRow }) => [startRow, endRow]));
  const bands: OverlayBand<Value>[] = [];
  for (const [at, startRow] of edges.entries()) {
    const endRow = (edges[at + 1] ?? 0) - 1;
    const active = clipped.filter((area) => area.startRow <= startRow && area.endRow >= endRow);
    if (active.length === 0 || endRow < startRow) continue;
    const segments = segmentsOf(active);
    const above = bands.at(-1);
    if (above?.endRow === startRow - 1 && isSame(above.segments, segments))
      bands[bands.length - 1] = { ...above, endRow };
    else bands.push({ startRow, endRow, segments });
  }
  return bands;
}
