/** Finds the cell or grid line at a point of a table, and the limits for dragging a line. */
import type { RenderTableCell, TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { clamp } from "../../../shared/index.ts";
import { type Point, rangeOfCell } from "../editor/index.ts";
import { type Axis, edgesOf, MIN_TRACK_PX, sizesOf } from "./tracks.ts";

/** The grid line that follows a row or column. */
export interface GridLine {
  readonly axis: Axis;
  readonly index: number;
}

/** The cell at a point. For one outside the table, it is the nearest cell. */
export function cellNear({ cells, gridX, gridY }: TableRenderNode, at: Point): RenderTableCell | undefined {
  const inside = (value: number, edges: readonly number[]) => clamp(value, 0.01, (edges.at(-1) ?? 0) - 0.01);
  const [px, py] = [inside(at.x, gridX), inside(at.y, gridY)];
  return cells.find(({ x, y, w, h }) => px >= x && px <= x + w && py >= y && py <= y + h);
}

/**
 * The offset of a point along an axis. A right-to-left table counts its columns from the right. Such an offset can be
 * converted back in the same way.
 */
export function offsetAlong(table: TableRenderNode, axis: Axis, { x, y }: Point): number {
  if (axis === "row") return y;
  return table.rtl ? (table.gridX.at(-1) ?? 0) - x : x;
}

/**
 * The grid line near a point. There are only lines between cells: none runs through a merged cell, and the table's rim
 * moves the table.
 */
export function lineNear(table: TableRenderNode, at: Point, reach: number): GridLine | undefined {
  const cell = cellNear(table, at);
  if (!cell) return undefined;
  const { top, left, bottom, right } = rangeOfCell(cell);
  const sides: GridLine[] = [
    { axis: "col", index: left - 1 },
    { axis: "col", index: right },
    { axis: "row", index: top - 1 },
    { axis: "row", index: bottom },
  ];
  return sides.find(({ axis, index }) => {
    const edge = edgesOf(table, axis).slice(1, -1)[index];
    return edge !== undefined && Math.abs(edge - offsetAlong(table, axis, at)) <= reach;
  });
}

/**
 * The new sizes, beginning with the row or column before the line. A column takes from its neighbour, and a row pushes
 * those below it.
 */
export function sizesAfterDrag(table: TableRenderNode, { axis, index }: GridLine, distance: number): number[] {
  const [size = 0, next = 0] = sizesOf(table, axis).slice(index);
  const least = Math.min(MIN_TRACK_PX, size);
  if (axis === "row") return [Math.max(least, size + distance)];
  const width = clamp(size + distance, least, size + next - Math.min(MIN_TRACK_PX, next));
  return [width, size + next - width];
}
