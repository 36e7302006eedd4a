import type { ChartRenderNode } from "../tree/index.ts";

/** Moves all that a node holds down. Paths keep their data and carry the offset. */
export function shiftChartNode(node: ChartRenderNode, dy: number): void {
  for (const line of [...node.gridLines, ...node.axisLines]) {
    line.y1 += dy;
    line.y2 += dy;
  }
  for (const item of [...node.labels, ...node.bars, ...node.markers, ...node.swatches]) item.y += dy;
  for (const line of node.polylines) line.points = line.points.map((value, at) => (at % 2 ? value + dy : value));
  for (const wedge of node.wedges ?? []) wedge.cy += dy;
  for (const path of node.paths ?? []) path.dy = (path.dy ?? 0) + dy;
  if (node.plotRect) node.plotRect.y += dy;
}
