/** The sizes and edges of a table's tracks, which are its rows or its columns. */
import type { TableRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { wholeNumbers } from "../../../shared/index.ts";
import { api, type CellRange, FIT_WIDTH } from "../editor/index.ts";
import type { TableEdit } from "./selected-table.ts";

export type Axis = "row" | "col";

export const MIN_TRACK_PX = 12;

export function edgesOf(table: TableRenderNode, axis: Axis): readonly number[] {
  return axis === "row" ? table.gridY : table.gridX;
}

export function sizesOf(table: TableRenderNode, axis: Axis): number[] {
  const edges = edgesOf(table, axis);
  return edges.slice(1).map((edge, index) => edge - (edges[index] ?? 0));
}

export function endsOf({ top, left, bottom, right }: CellRange, axis: Axis): [first: number, last: number] {
  return axis === "row" ? [top, bottom] : [left, right];
}

export function tracksIn(range: CellRange, axis: Axis): number[] {
  const [first, last] = endsOf(range, axis);
  return wholeNumbers(first, last);
}

export function resizing(axis: Axis, index: number, px: number): TableEdit {
  return (address) =>
    axis === "row"
      ? api.setTableRowHeight({ ...address, row: index, hPx: px, ...FIT_WIDTH })
      : api.setTableColWidth({ ...address, col: index, wPx: px, ...FIT_WIDTH });
}
